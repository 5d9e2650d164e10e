// The menu that shows a player's account.
#include "backend/users/UserDBUtil.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Avatars.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "presentation/avatars/AvatarPreview.h"
#include "presentation/avatars/custo/NewItems.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Users::UI {

struct ProfileSettings {
    LocalizedString NoNameTerm;
};
FIELDS(ProfileSettings, NoNameTerm)

class ProfileMenuView final : public Engine::ComponentWith<ProfileSettings, Drovix::UI::ScreenView<>> {
    // Counted in code points, not in bytes.
    static constexpr size_t LONGEST_NAME = 16;

    void OnStart() override {
        // Not every such menu has this button, so its click is connected only if the part exists.
        if (m_customize.Get()) SendOnClickOf<Avatars::Custo::Inputs::OpenAvatarCustomization>("Customize");
    }
    void Initialize() override { m_routine.Start(UpdateProfile()); }
    void OnUnlinked() override {
        // When the object itself is being destroyed, the preview is left alone.
        if (Anchor().IsAlive()) m_preview->Hide();
    }

    Engine::Routine UpdateProfile() {
        // The user, the faction and the pass may arrive in any order. The lines up to the loop at
        // the end use them without further checks, so all three must be there first.
        while (!DB::UserDBUtil::Local(Role().dB) || !OfLocalPlayer<Factions::FactionRef>() || !Standing::Pass(Role()))
            co_await Engine::NextFrame();
        // Cutting UTF-8 could split a character. As UTF-32, a name of 20 letters "é", which takes
        // 40 bytes, is cut to 16 whole letters.
        const std::u32string name = Engine::DecodeUtf8(DB::UserDBUtil::Local(Role().dB)->DisplayName);
        m_userName->SetPlainText(name.empty() ? Localization::TermTable::Translate(Get().NoNameTerm)
                                              : Engine::EncodeUtf8(name.substr(0, LONGEST_NAME)));
        m_pass.Show(*Standing::Pass(Role()));
        Standing::ShowFaction(Role(), Owner(), m_logo);
        if (m_newItems) m_newItems->Display(!Avatars::Custo::NewItems(Role()).empty());
        // The wait is the loop's step, so the preview follows the user at once and then again in
        // each frame. The loop has no end of its own: it runs until the routine is stopped.
        for (;; co_await Engine::NextFrame())
            if (const auto* user = OfLocalPlayer<UserRef>()) m_preview->Follow(Role(), user->UserID);
    }

    Standing::PassDisplay m_pass{*this};
    OptionalPart<Engine::CanvasGroup> m_newItems{*this, "NewItems"};
    OptionalPart<Engine::Object> m_customize{*this, "Customize"};
    Part<Avatars::AvatarPreview> m_preview{*this, "Preview"};
    Part<Engine::Label> m_userName{*this, "UserName"};
    Views::LinkedRoutine m_routine{*this};
    Views::UntilUnlinked<Assets::AssetSlot> m_logo{*this};
};

}

LISTED(Users::UI::ProfileMenuView)
