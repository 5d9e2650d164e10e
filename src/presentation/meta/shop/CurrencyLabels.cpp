// Labels with amounts that count up or down to their new value.
#include "presentation/meta/shop/CurrencyLabels.h"

#include "backend/users/UserDBUtil.h"
#include "core/base/Texts.h"
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "data/meta/Bank.h"
#include "engine/tweens/Tweens.h"
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Bank {

using Engine::Tween;

// Shows amounts that count towards their new value. In each frame, ACurrencyLabelView asks its
// subclass for the amount and starts a count if it differs from the last one. CurrencyLabelView
// reads the wallet through LocalMoney and also animates the difference, while ReputationLabelView
// reads the points of the pass. An empty amount means that it isn't known yet, and the label then
// stays as it is.
std::optional<int64_t> LocalMoney(Contexts& p_client) {
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    const GameEntity* wallet = user ? p_client.game.Find<Indices::UserWallet>(user->Id) : nullptr;
    if (!wallet) return std::nullopt;
    // Money is unsigned. Without the limit, an amount above INT64_MAX would turn negative.
    return static_cast<int64_t>(std::min<uint64_t>(wallet->Get<UserWallet>().Money, INT64_MAX));
}

struct CurrencyLabelSettings {
    PartName Label = "Money/Text";
    Times::Duration ChangeDuration{60};
    std::string AnimationLabel = "Money/Change";  ///< for money: shows the difference, which moves down and fades
    Times::Duration AnimationDuration{15};
    float AnimationDistance = 100;
};
FIELDS(CurrencyLabelSettings, Label, ChangeDuration, AnimationLabel, AnimationDuration, AnimationDistance)

class ACurrencyLabelView : public Engine::ComponentWith<CurrencyLabelSettings, UI::ScreenView<>> {
    virtual std::optional<int64_t> GetAmount() const = 0;
    // Called after a count has started, never for the first amount. The difference is negative
    // when the amount falls.
    virtual void ValueChanged(int64_t /*p_difference*/) {}

    void Initialize() final {
        // Makes the next amount count as the first one, which appears at once.
        m_previousAmount.reset();
        OnUpdate();
    }
    void OnUpdate() final {
        const std::optional<int64_t> amount = IsLinked() ? GetAmount() : std::nullopt;
        if (!amount || amount == m_previousAmount) return;
        const int64_t to = *amount, from = std::exchange(m_previousAmount, amount).value_or(to);
        const auto show = [&label = *m_label, from, to](float p_share) {
            // From 100 to 160, a share of 0.25 leaves 45 and shows 115. A share of 1 leaves 0, so
            // the count ends exactly at the new amount.
            const auto left = static_cast<int64_t>((1.0 - p_share) * static_cast<double>(to - from));
            label.SetText(Localization::NumberText(LongExtension::KiloFormat(to - left)));
        };
        // Stops the old count first, or it would keep writing over the new text.
        m_count.Kill();
        // Only the first amount gets here with equal values, because an unchanged one has returned
        // above.
        if (from == to) return show(1);
        m_count = Tween::Of<float>([] { return 0.f; }, show, 1, Get().ChangeDuration.Seconds()).BoundTo(Owner());
        ValueChanged(to - from);
    }

    Part<Engine::Label> m_label{*this, &Settings::Label};
    // The goal of the last count, not the number on the label in between.
    std::optional<int64_t> m_previousAmount;
    UI::LinkedTween m_count{*this};
};

class CurrencyLabelView final : public ACurrencyLabelView {
    std::optional<int64_t> GetAmount() const override { return LocalMoney(Role()); }

    void ValueChanged(int64_t p_difference) override {
        m_change->SetText(Localization::NumberText(p_difference));
        const float seconds = Get().AnimationDuration.Seconds();
        m_animation =
            Tween::Sequence()
                .Append(TweenAnchoredPosition(*m_changePlace, {0, -Get().AnimationDistance}, seconds).From(Vector2()))
                .Join(TweenAlpha(*m_change, 0, seconds).From(1.f))
                .BoundTo(Owner());
    }

    // Same object as m_change: this one moves it, the other sets its text and fades it.
    Part<Engine::RectTransform> m_changePlace{*this, &Settings::AnimationLabel};
    Part<Engine::Label> m_change{*this, &Settings::AnimationLabel};
    Engine::RunningTween m_animation;
};

class ReputationLabelView final : public ACurrencyLabelView {
    std::optional<int64_t> GetAmount() const override {
        const auto pass = Standing::Pass(Role());
        return pass ? std::optional<int64_t>(pass->Points) : std::nullopt;
    }
};

}

LISTED(Bank::CurrencyLabelView)
LISTED(Bank::ReputationLabelView)
