// The frame that runs the steps one after the other. While it exists, the client connects to no server.
#include <numbers>

#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetLoad.h"
#include "core/assets/AssetSlot.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/SimplePool.h"
#include "data/backend/Channels.h"
#include "data/ui/Overlays.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/tweens/Tweens.h"
#include "presentation/account/onboarding/OnboardingStep.h"

namespace Drovix::DB::Auth {

/// The screens come at the start, and whenever nobody is signed in any more. The services may also refuse a player who
/// is still busy with the screens.
struct ClientOnboardingSpawner final : DrovSystem {
    void Execute() {
        const auto* overlays = Config().TryUnique<Drovix::UI::OverlayConfigComponent>();
        if (!overlays || !overlays->Onboarding || m_screens) return;
        // The first pass that gets here ignores the token, so the screens come once at every
        // start, and the steps decide what to skip. In later passes a token holds the screens back
        // until it is gone.
        if (std::exchange(m_hasStarted, true) && DBIO().HasUnique<AuthToken>()) return;
        m_screens = AddEntityTemplateInstance(UI().CreateEntity(), overlays->Onboarding);
    }

private:
    // Becomes empty when the entity that OnboardingView marks as destroyed is gone. Until then it
    // keeps Execute from making a second set of screens.
    EntityHandle<UIEntity> m_screens;
    bool m_hasStarted = false;
};

}

namespace Drovix::Users::UI {

void OnboardingStep::OnAwake() {
    // CountAsClick gets the name of the button's object, and the steps compare Clicked with such
    // names. Renaming a button in a template therefore changes what its step does.
    for (auto* button : Owner().FindAllBelow<Drovix::UI::DrovButtonBase>(Engine::ESearch::All))
        button->OnClick.Always([this, name = button->Owner().Name()] { CountAsClick(name); });
}

OnboardingStep::Operation OnboardingStep::Execute() {
    // Each run needs a fresh operation, since the old one would already be complete. Copies share
    // one state, so GoToStep completes through m_op what OnboardingView waits for.
    const Operation operation = m_op = {};
    if (ShouldSkip()) {
        Skip();
        return operation;
    }
    Owner().SetActive(true);
    m_routine.Start(StartStep());
    return operation;
}

void OnboardingStep::GoToStep(OnboardingStep* p_step) {
    // Often called from within the routine itself. The operation is completed last, because that
    // lets OnboardingView go on to the next step, and by then this one must be stopped and hidden.
    m_routine.Stop();
    Owner().SetActive(false);
    m_op.Complete(p_step);
}

const Api::User* OnboardingStep::LocalUser() const { return DB::UserDBUtil::Local(Role().dB); }

bool OnboardingStep::HasAccount() const { return LocalUser() && Role().dBIO.HasUnique<DB::AuthToken>(); }

Engine::Routine OnboardingStep::Click() {
    m_clicked.clear();
    co_await Engine::Until([this] { return !m_clicked.empty(); });
}

Engine::Routine OnboardingStep::Fade(std::string p_group, float p_alpha, float p_seconds) {
    Engine::CanvasGroup& group = PartOf<Engine::CanvasGroup>(Owner(), p_group);
    // Switched off first, so that a button can't be clicked again while its group fades out, or
    // too early while it fades in.
    group.SetBlocksTouches(false);
    const Engine::Tween fading = Engine::TweenAlpha(group, p_alpha, p_seconds);
    while (fading.IsPlaying()) co_await Engine::NextFrame();
    group.Display(p_alpha > 0);
}

void SimpleOnboardingStep::NextStep() {
    // The listeners are called before Skip, while the step is still shown and its answers, such as
    // NewAccount, are already set.
    for (auto* listener : Owner().FindAll<IOnboardingStepEnded>()) listener->OnboardingStepEnded(*this);
    Skip();
}

// After the last step m_next is empty, and the null ends the loop in OnboardingView.
void SimpleOnboardingStep::Skip() { GoToStep(m_next.Get()); }

struct StageSettings {
    AssetReference Stage;  ///< an object with a camera
    float Sway = 4;        ///< degrees to each side
    float SwaySeconds = 24;
};
FIELDS(StageSettings, Stage, Sway, SwaySeconds)

/// The object of a stage is a curtain. It opens when a piece of the world is loaded behind it. It stays closed over a
/// game that was interrupted.
class OnboardingStage final : public Engine::ComponentWith<StageSettings> {
public:
    void Open() {
        if (CLIOptions::IsBot()) return;
        m_asset.Want(Get().Stage, [this](Assets::AssetLoad& p_stage) {
            if (!p_stage.Prefab()) return;
            Engine::Object& stage = p_stage.Prefab()->Clone();
            m_stage = &stage;
            m_crane = FindPart(stage, "Crane");
            Engine::TweenAlpha(Engine::Ensure<Engine::CanvasGroup>(Owner()), 0, 0.6f);
        });
    }

private:
    void OnUpdate() override {
        // One full swing takes SwaySeconds. With 24 seconds and 4 degrees the crane stands at 4
        // after 6 seconds, at 0 after 12 and at -4 after 18.
        const auto swing = static_cast<float>(std::sin(2 * std::numbers::pi * Engine::GameTime() / Get().SwaySeconds));
        if (m_crane) m_crane->SetLocalRotation(Quaternion::FromEuler({0, Get().Sway * swing, 0}));
    }

    Assets::AssetSlot m_asset;
    SimplePool::KeptObject m_stage;
    Engine::Ref<Engine::Object> m_crane;
};

struct OnboardingSettings {
    PartName FirstStep;
};
FIELDS(OnboardingSettings, FirstStep)

class OnboardingView final : public Engine::ComponentWith<OnboardingSettings, Drovix::UI::ScreenView<>> {
    void Initialize() override {
        if (!DB::UserDBUtil::Local(Role().dB))
            for (OnboardingStage* stage : Owner().FindAllBelow<OnboardingStage>()) stage->Open();
        m_routine.Start(Play());
    }

    Engine::Routine Play() {
        OnboardingStep* step = m_firstStep.Get();
        while (step) {
            // Link comes first, because ShouldSkip already reads the role's data. A skipped step
            // has completed its operation inside Execute, so there is nothing left to wait for.
            step->Link(Role(), &Entity());
            const OnboardingStep::Operation operation = step->Execute();
            co_await operation;
            step = operation.Result().Get();
        }
        Entity().Set<Destroyed>(true);
    }

    Linked<OnboardingStep> m_firstStep{*this, &Settings::FirstStep};
    Views::LinkedRoutine m_routine{*this};
};

}

SCHEDULED(DB::Auth::ClientOnboardingSpawner)
LISTED(Users::UI::OnboardingView)
LISTED(Users::UI::OnboardingStage)
