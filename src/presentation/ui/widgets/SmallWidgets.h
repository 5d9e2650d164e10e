// Small widgets that move by themselves, and the badge of a user. Main thread only.
#pragma once
#include <optional>

#include "data/backend/Records.h"
#include "ecs/Fwd.h"
#include "engine/Values.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

struct AnimatedSpriteSheetSettings {
    std::vector<SpriteReference> Sprites;
    float AnimationDuration = 1;  ///< seconds for all of them
};
FIELDS(AnimatedSpriteSheetSettings, Sprites, AnimationDuration)

/// Shows these sprites in a loop on the image of its object. It starts with the first one each time it is enabled.
class AnimatedSpriteSheet final : public Engine::Authored<AnimatedSpriteSheetSettings> {
private:
    void OnEnable() override;
    void OnUpdate() override;
    Part<Engine::Image> m_image{*this};
    double m_start = 0;
};

struct SimpleUIRotatorSettings {
    float Speed = 10;  ///< degrees a second
    bool Clockwise = true;
    bool Playing = false;
};
FIELDS(SimpleUIRotatorSettings, Speed, Clockwise, Playing)

class SimpleUIRotator final : public Engine::Authored<SimpleUIRotatorSettings> {
public:
    void Play() { Put(&SimpleUIRotatorSettings::Playing, true); }
    void Stop() { Put(&SimpleUIRotatorSettings::Playing, false); }

private:
    void OnUpdate() override;
};

struct UserIconSettings {
    // Each of these parts may be missing.
    std::string Background = "Badge", FirstLetterLabel = "Initial", LabelText = "UserName", KnockedOut = "KnockedOut";
};
FIELDS(UserIconSettings, Background, FirstLetterLabel, LabelText, KnockedOut)

/// Shows the first letter of a name on a colour that depends on the name. Each of its parts may be missing.
class UserIcon final : public Engine::Authored<UserIconSettings> {
public:
    /// The icon uses p_game to check whether the user is knocked out, so the context must exist as long as the icon
    /// uses it. Null for none.
    void SetUser(GameContext* p_game, std::optional<Backend::UserAPI::V1::User> p_user);
    const std::optional<Backend::UserAPI::V1::User>& User() const { return m_user; }

private:
    void OnUpdate() override;

    OptionalPart<Engine::AGraphic> m_background{*this, &Settings::Background};
    OptionalPart<Engine::Label> m_initial{*this, &Settings::FirstLetterLabel}, m_name{*this, &Settings::LabelText};
    OptionalPart<Engine::CanvasGroup> m_knockedOut{*this, &Settings::KnockedOut};
    GameContext* m_game = nullptr;
    std::optional<Backend::UserAPI::V1::User> m_user;
};

}
