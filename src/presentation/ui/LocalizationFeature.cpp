// Variables about the player of this device that any text can use, such as {[LOCAL_PLAYER_NAME]}, and the signs on the
// player's keyboard: {[KEY_W]} is "Z" on a French one.
#include <deque>

#include "backend/users/UserDBUtil.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/NumberText.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Records.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/input/Input.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Localization {

namespace {

/// All texts can use it while it lives.
class GlobalVariable {
public:
    // The list of the manager and this object share one variable, so SetValue changes what texts
    // read without a new search by key.
    explicit GlobalVariable(std::string p_key) : m_variable(std::make_shared<LocalizationVariable>(std::move(p_key))) {
        LocalizationManager::GlobalVariables().push_back(m_variable);
    }
    ~GlobalVariable() { std::erase(LocalizationManager::GlobalVariables(), m_variable); }
    // A copy would share the variable, and the destructor of either one would take it out of the
    // global list while the other still lives.
    GlobalVariable(const GlobalVariable&) = delete;
    GlobalVariable& operator=(const GlobalVariable&) = delete;

    void SetValue(std::string p_value) const { m_variable->SetValue(std::move(p_value)); }

private:
    const std::shared_ptr<LocalizationVariable> m_variable;
};

}

// Owns one variable for the life of the system. A derived system that finds no data doesn't call
// SetValue, so texts keep the last value.
class VariableUpdater : public DrovSystem {
public:
    explicit VariableUpdater(const char* p_key) : m_variable(p_key) {}

protected:
    void SetValue(std::string p_value) { m_variable.SetValue(std::move(p_value)); }

    /// The record of the local player's user, found by the index of these records; null while it is unknown.
    template <class TRecord, class TIndex>
    const TRecord* RecordOfLocalPlayer() const {
        // Each step may fail: no player yet, no UserRef, an empty UserID, or no record under that
        // ID. All give null. The result points into the record's entity, so callers read it at
        // once and don't store it.
        const GameEntity* player = LocalPlayerOf(Game());
        const auto* user = player ? player->TryGet<Users::UserRef>() : nullptr;
        if (!user || !user->UserID) return nullptr;
        const GameEntity* record = Game().Find<TIndex>(*user->UserID);
        return record ? &record->template Get<TRecord>() : nullptr;
    }

private:
    const GlobalVariable m_variable;
};

struct LocalPlayerNameLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerNameLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_NAME") {}
    void Execute() {
        // The name is chosen by a user. Escaping makes any markup in it appear as plain
        // characters.
        if (const auto* user = DB::UserDBUtil::Local(DB())) SetValue(Engine::EscapeMarkup(user->DisplayName));
    }
};

struct LocalPlayerCurrencyLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerCurrencyLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_CURRENCY") {}
    void Execute() {
        if (const auto* wallet = RecordOfLocalPlayer<Bank::UserWallet, Indices::UserWallet>())
            SetValue(Localization::NumberText(wallet->Money));
    }
};

struct LocalPlayerRepuationLocalizationVariableUpdater : VariableUpdater {
    LocalPlayerRepuationLocalizationVariableUpdater() : VariableUpdater("LOCAL_PLAYER_REPUTATION") {}
    void Execute() {
        if (const auto* progression = RecordOfLocalPlayer<Progression::UserProgression, Indices::UserProgression>())
            SetValue(Localization::NumberText(progression->Points));
    }
};

struct KeySignVariables : DrovSystem {
    void Initialize() {
        // The variables are added from A to Z, and ReadSigns relies on this order.
        for (char letter = 'A'; letter <= 'Z'; ++letter) m_signs.emplace_back(std::string("KEY_") + letter);
        m_keyboard = Engine::Input::OnKeyboardChanged.Subscribe(this, &KeySignVariables::ReadSigns);
        // The event reports only changes, so the first signs are read here.
        ReadSigns();
    }

private:
    void ReadSigns() {
        // Walks keys and variables in step: the third variable, KEY_C, gets the sign on the key
        // two after A. This needs the letters in EKey to follow each other without gaps.
        auto key = Engine::EKey::A;
        for (const GlobalVariable& sign : m_signs) {
            sign.SetValue(Engine::EscapeMarkup(Engine::Input::SignOn(key)));
            key = static_cast<Engine::EKey>(static_cast<int>(key) + 1);
        }
    }

    // GlobalVariable can't be copied or moved. A deque can still grow at its end, whereas a vector
    // would have to move its elements.
    std::deque<GlobalVariable> m_signs;
    // Declared after m_signs, so it is destroyed before the variables that its callback writes.
    JSubscription m_keyboard;
};

}

SCHEDULED(Localization::KeySignVariables)
SCHEDULED(Localization::LocalPlayerNameLocalizationVariableUpdater)
SCHEDULED(Localization::LocalPlayerCurrencyLocalizationVariableUpdater)
SCHEDULED(Localization::LocalPlayerRepuationLocalizationVariableUpdater)
