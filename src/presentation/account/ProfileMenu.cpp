// The menu that shows a player's account.
#include "backend/users/UserDBUtil.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Avatars.h"
#include "data/ui/AvatarItems.h"
#include "data/world/Factions.h"
#include "presentation/avatars/AvatarPreview.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Users::UI {

using Avatars::AvatarHolder;
using Drovix::UI::NewUnlockedItems;

struct ProfileSettings {
    LocalizedString NoNameTerm;
};
FIELDS(ProfileSettings, NoNameTerm)

class ProfileMenuView final : public Engine::ComponentWith<ProfileSettings, Drovix::UI::ScreenView<>> {
    static constexpr size_t LONGEST_NAME = 16;

    void OnStart() override {
        if (Engine::FindPart(Owner(), "Customize"))
            SendOnClickOf<Avatars::Custo::Inputs::OpenAvatarCustomization>("Customize");
    }
    void Initialize() override { m_routine = Engine::StartRoutine(UpdateProfile()); }
    void OnUnlinked() override {
        m_routine.Stop();
        m_logo.Clear();
        if (Anchor().IsAlive()) Preview().Hide();
    }

    Engine::Routine UpdateProfile() {
        while (!DB::UserDBUtil::Local(Role().dB) || !OfLocalPlayer<Factions::FactionRef>() || !Standing::Pass(Role()))
            co_await Engine::NextFrame();
        const std::u32string name = Engine::DecodeUtf8(DB::UserDBUtil::Local(Role().dB)->DisplayName);
        Label("UserName")
            .SetPlainText(name.empty() ? Localization::TermTable::Translate(Get().NoNameTerm)
                                       : Engine::EncodeUtf8(name.substr(0, LONGEST_NAME)));
        Standing::ShowPass(Owner(), *Standing::Pass(Role()));
        Standing::ShowFaction(Role(), Owner(), m_logo);
        if (auto* marker = Engine::FindPart<Engine::CanvasGroup>(Owner(), "NewItems"))
            marker->Display(Role().uI.HasUnique<NewUnlockedItems>() &&
                            !Role().uI.Unique<NewUnlockedItems>().Items.empty());
        co_await FollowAvatar();
    }

    Engine::Routine FollowAvatar() {
        for (AnyComponent shown;; co_await Engine::NextFrame()) {
            const AvatarHolder* holder = OfLocalPlayer<AvatarHolder>();
            if (!holder || (shown.Is<AvatarHolder>() && &shown.As<AvatarHolder>() == holder)) continue;
            shown = Role().game.UniqueEntity<Players::LocalPlayer>()->Share<AvatarHolder>();
            Preview().Show(Role(), holder->Avatar);
        }
    }

    Avatars::AvatarPreview& Preview() const { return Part<Avatars::AvatarPreview>("Preview"); }

    Engine::RunningRoutine m_routine;
    Assets::AssetSlot m_logo;
};

}

LISTED(Users::UI::ProfileMenuView)
