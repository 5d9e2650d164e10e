// The screens of a first start are a chain of steps, each an object of content/screens/onboarding/ that names the next.
// Steps whose work is already done are skipped, so that a player who comes back doesn't see them again.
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
    /// Called when the step's turn has come.
    virtual bool ShouldSkip() const { return false; }
    virtual void Skip() = 0;
    /// The routine runs while the step's object is shown, and is stopped when the step is over. If it ends without
    /// starting the next step, the player stays here.
    virtual Engine::Routine StartStep() = 0;
    void GoToStep(OnboardingStep* p_step);

    /// Null until somebody has signed in.
    const Api::User* LocalUser() const;
    bool HasAccount() const;
    bool HasDisplayName() const { return LocalUser() && !LocalUser()->DisplayName.empty(); }
    bool HasFaction() const { return LocalUser() && !LocalUser()->Faction.empty(); }

    /// Waits until one of the step's buttons is clicked. Earlier clicks don't count. Clicked then returns the button's
    /// name.
    Engine::Routine Click();
    const std::string& Clicked() const { return m_clicked; }
    void CountAsClick(std::string p_button) { m_clicked = std::move(p_button); }
    /// The group reacts to fingers only while it is fully visible.
    Engine::Routine Fade(std::string p_group, float p_alpha, float p_seconds);

private:
    void OnAwake() final;

    Operation m_op;
    Views::LinkedRoutine m_routine{*this};
    std::string m_clicked;
};

/// Components on the object of a step can listen for its end. They are called when the step was shown and has ended,
/// but not when it was skipped.
class IOnboardingStepEnded {
public:
    virtual ~IOnboardingStepEnded() = default;
    virtual void OnboardingStepEnded(OnboardingStep& p_step) = 0;
};

// Questions that such a listener can ask a step.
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

private:
    Linked<OnboardingStep> m_next{*this, &Settings::Next};
};

template <class TSettings, class TBase = SimpleOnboardingStep>
using StepWith = Engine::Extending<TSettings, TBase>;

}
