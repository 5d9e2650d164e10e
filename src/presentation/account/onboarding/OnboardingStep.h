// The screens of a first start are a chain of steps, each an object of content/screens/onboarding/ that names the next.
// A step whose work is done already is skipped, so that a player who comes back passes through.
#pragma once
#include "backend/api/Accounts.h"
#include "core/base/AsyncOperation.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Users::UI {

class OnboardingStep : public Drovix::UI::ScreenView<> {
public:
    /// Its result is the next step; none after the last one. The step must be linked.
    using Operation = AsyncOperation<Engine::Ref<OnboardingStep>>;
    Operation Execute();

protected:
    /// Asked when its turn has come.
    virtual bool ShouldSkip() const { return false; }
    virtual void Skip() = 0;
    /// Runs while its object is shown, and is stopped when the step is over. One that ends without going on keeps the
    /// player here.
    virtual Engine::Routine StartStep() = 0;
    void GoToStep(OnboardingStep* p_step);

    /// Null until somebody has signed in.
    const Api::User* LocalUser() const;
    bool HasAccount() const;
    bool HasDisplayName() const { return LocalUser() && !LocalUser()->DisplayName.empty(); }
    bool HasFaction() const { return LocalUser() && !LocalUser()->Faction.empty(); }

    /// Until one of its buttons is clicked; earlier clicks don't count. Clicked then has that one's name.
    Engine::Routine Click();
    const std::string& Clicked() const { return m_clicked; }
    void CountAsClick(std::string p_button) { m_clicked = std::move(p_button); }
    /// The group takes fingers only while it is all there.
    Engine::Routine Fade(std::string p_group, float p_alpha, float p_seconds);

private:
    void OnAwake() final;
    void OnUnlinked() final { m_routine.Stop(); }

    Operation m_op;
    Engine::RunningRoutine m_routine;
    std::string m_clicked;
};

/// Beside a step: told when that was shown and has ended, not when it was skipped.
class IOnboardingStepEnded {
public:
    virtual ~IOnboardingStepEnded() = default;
    virtual void OnboardingStepEnded(OnboardingStep& p_step) = 0;
};

// What such a listener may ask of a step.
struct IAuthStep {
    bool NewAccount = false;
};
struct IOnboardingApprovalStep {
    bool IsNotifAuthorized = false;
};
struct IOnboardingServerPickingStep {
    std::string FactionName;
};

struct StepSettings {
    PartName Next;  ///< the object of the next step; none for the last
};
FIELDS(StepSettings, Next)

class SimpleOnboardingStep : public Engine::Authored<StepSettings, OnboardingStep> {
protected:
    void NextStep();
    void Skip() final;
};

template <class TSettings, class TBase = SimpleOnboardingStep>
using StepWith = Engine::Extending<TSettings, TBase>;

}
