/*
 * Pictures, angles and the knocked-out mark are brought up to date here in each frame. The sprite
 * sheet derives its picture from the time since it was enabled, whereas the rotator adds a small
 * turn to the present angle. The icon sets its letter, name and colour in SetUser, and after that
 * it only polls the game.
 */
#include "presentation/ui/widgets/SmallWidgets.h"

#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "engine/Loop.h"

namespace Drovix::UI {

using namespace Engine;

void AnimatedSpriteSheet::OnEnable() {
    m_start = GameTime();
    OnUpdate();
}

void AnimatedSpriteSheet::OnUpdate() {
    const auto& [sprites, duration] = Get();
    if (sprites.empty()) return;
    // With 4 sprites and a duration of 2, 2.5 seconds make 1.25 rounds: a share of 0.25, so the
    // sprite with index 1. Without a positive duration, the first sprite stays.
    const double share = duration > 0 ? std::fmod((GameTime() - m_start) / duration, 1) : 0;
    m_image->SetSprite(sprites[static_cast<size_t>(share * static_cast<double>(sprites.size())) % sprites.size()]);
}

void SimpleUIRotator::OnUpdate() {
    if (!Get().Playing) return;
    const float degrees = Get().Speed * FrameSeconds() * (Get().Clockwise ? -1.0f : 1.0f);
    Owner().SetLocalRotation(Owner().LocalRotation() * Quaternion::FromEuler({0, 0, degrees}));
}

/// Makes a capital letter. It knows the Latin, Greek and Cyrillic letters whose capital is a fixed number of places
/// away.
static char32_t Capital(char32_t p_letter) {
    // In each range the capital stands 32 places lower. The gaps leave out ÷ and ς, which have no
    // capital there.
    constexpr std::pair<char32_t, char32_t> SMALL[] = {{U'a', U'z'}, {U'à', U'ö'}, {U'ø', U'þ'},
                                                       {U'α', U'ρ'}, {U'σ', U'ω'}, {U'а', U'я'}};
    for (const auto& [first, last] : SMALL)
        if (p_letter >= first && p_letter <= last) return p_letter - 32;
    return p_letter;
}

static Color ColorOfInitial(char32_t p_initial) {
    constexpr float SATURATION = 0.6f, VALUE = 0.85f;
    // A has hue 0, and Z has 25/57, about 0.44. Digits come before A and would be negative without
    // abs.
    const float hue = std::fmod(std::abs((static_cast<float>(p_initial) - 65) / 57), 1.0f);
    const auto channel = [&](float p_offset) {
        const float sector = std::fmod(p_offset + hue * 6, 6.0f);
        // Hue 0 gives the channels 0.85, 0.34 and 0.34, a red.
        return VALUE * (1 - SATURATION * Clamp(std::min(sector, 4 - sector), 0, 1));
    };
    return {channel(5), channel(3), channel(1), 1};
}

void UserIcon::SetUser(GameContext* p_game, std::optional<Backend::UserAPI::V1::User> p_user) {
    m_game = p_game;
    m_user = std::move(p_user);
    const std::string name = m_user ? m_user->DisplayName : "";
    const std::u32string initial = name.empty() ? U"" : std::u32string(1, Capital(DecodeUtf8(name)[0]));
    for (const auto& [label, text] : {std::pair(m_initial.Get(), EncodeUtf8(initial)), {m_name.Get(), name}}) {
        if (!label) continue;
        label->SetEnabled(m_user.has_value());
        label->SetPlainText(text);
    }
    if (m_background) {
        m_background->SetEnabled(m_user.has_value());
        m_background->SetColor(ColorOfInitial(initial.empty() ? U'A' : initial[0]));
    }
    OnUpdate();
}

void UserIcon::OnUpdate() {
    if (!m_knockedOut) return;
    // Looked up again in each frame, so that no pointer to an entity is kept after it has gone.
    const GameEntity* player = m_user && m_game ? m_game->Find<Indices::PlayerByUser>(m_user->Id) : nullptr;
    m_knockedOut->SetAlpha(player && player->Has<Combat::Damages::KnockedOut>() ? 1 : 0);
}

}

LISTED(UI::AnimatedSpriteSheet)
LISTED(UI::SimpleUIRotator)
LISTED(UI::UserIcon)
