// Variables about the player of this device that any text can use, such as {[LOCAL_PLAYER_NAME]}, and the signs on the
// player's keyboard: {[KEY_W]} is "Z" on a French one.
#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Records.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/input/Input.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Localization {

/// A global variable that lives as long as its system.
class VariableUpdater : public DrovSystem {
public:
    explicit VariableUpdater(const char* p_key) : m_variable(std::make_shared<LocalizationVariable>(p_key)) {}
    void Initialize() { LocalizationManager::GlobalVariables().push_back(m_variable); }
    void TearDown() { std::erase(LocalizationManager::GlobalVariables(), m_variable); }

protected:
    void SetValue(std::string p_value) { m_variable->SetValue(std::move(p_value)); }

    /// The record of the local player's user, found by the index of these records; null while it is unknown.
    template <class TRecord, class TIndex>
    const TRecord* RecordOfLocalPlayer() const {
        const GameEntity* player = LocalPlayerOf(Game());
        const auto* user = player ? player->TryGet<Users::UserRef>() : nullptr;
        if (!user || !user->UserID) return nullptr;
        const GameEntity* record = Game().Find<TIndex>(*user->UserID);
        return record ? &record->template Get<TRecord>() : nullptr;
    }

private:
    const std::shared_ptr<LocalizationVariable> m_variable;
};

struct LocalPlayerNameLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerNameLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_NAME") {}
    void Execute() {
        const DBEntity* record = DB().UniqueEntity<Users::LocalUser>();
        if (const auto* user = record ? record->TryGet<Backend::UserAPI::V1::User>() : nullptr)
            SetValue(Engine::EscapeMarkup(user->DisplayName));
    }
};

struct LocalPlayerCurrencyLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerCurrencyLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_CURRENCY") {}
    void Execute() {
        if (const auto* wallet = RecordOfLocalPlayer<Bank::UserWallet, Indices::UserWallet>())
            SetValue(std::to_string(wallet->Money));
    }
};

struct LocalPlayerRepuationLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerRepuationLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_REPUTATION") {}
    void Execute() {
        if (const auto* progression = RecordOfLocalPlayer<Progression::UserProgression, Indices::UserProgression>())
            SetValue(std::to_string(progression->Points));
    }
};

struct KeySignVariables : DrovSystem {
    void Initialize() {
        for (char letter = 'A'; letter <= 'Z'; ++letter)
            m_signs.push_back(std::make_shared<LocalizationVariable>(std::string("KEY_") + letter));
        std::ranges::copy(m_signs, std::back_inserter(LocalizationManager::GlobalVariables()));
        m_keyboard = Engine::Input::OnKeyboardChanged.Subscribe(this, &KeySignVariables::ReadSigns);
        ReadSigns();
    }
    void TearDown() {
        for (const auto& sign : m_signs) std::erase(LocalizationManager::GlobalVariables(), sign);
        m_signs.clear();
    }

private:
    void ReadSigns() {
        auto key = Engine::EKey::A;
        for (const auto& sign : m_signs) {
            sign->SetValue(Engine::EscapeMarkup(Engine::Input::SignOn(key)));
            key = static_cast<Engine::EKey>(static_cast<int>(key) + 1);
        }
    }

    LocalizationVariables m_signs;
    JSubscription m_keyboard;
};

}

SCHEDULED(Localization::KeySignVariables)
SCHEDULED(Localization::LocalPlayerNameLocalizationVariableUpdater)
SCHEDULED(Localization::LocalPlayerCurrencyLocalizationVariableUpdater)
SCHEDULED(Localization::LocalPlayerRepuationLocalizationVariableUpdater)
