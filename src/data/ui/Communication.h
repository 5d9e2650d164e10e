// Talking without typing: phrases to choose from, shown over the speaker, and emotes.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Communication {

/// Which phrases the overlay offers.
enum class ECommunemoteType : uint8_t { HQ = 0, Exploration = 1 };
VALUES(ECommunemoteType, HQ, Exploration)

/// One phrase.
struct Communemote {
    LocalizedString Text;
    friend bool operator==(const Communemote&, const Communemote&) = default;
};
FIELDS(Communemote, Text)
WIRE_STRUCT(Communemote)

/// The phrase that a robot says.
struct EmoteLocalizedString {
    Drovix::LocalizedString LocalizedString;
};
FIELDS(EmoteLocalizedString, LocalizedString)

/// On a player: the phrase in the bubble overhead.
struct ActiveCommunemote {
    Communication::Communemote Communemote;
    uint32_t EndTick = 0;
};
FIELDS(ActiveCommunemote, Communemote, EndTick)

struct CommunemoteCategory {
    ECommunemoteType Type = ECommunemoteType::HQ;
    SpriteReference Icon;
    std::vector<Communemote> Communemotes;
};
FIELDS(CommunemoteCategory, Type, Icon, Communemotes)

struct CommunemotesConfigComponent {
    std::vector<CommunemoteCategory> Categories;
    Times::Duration Duration;  ///< of the bubble
    LocalizedString NotificationTerm;
    AssetReference NotificationBackground;  ///< a palette
};
FIELDS(CommunemotesConfigComponent, Categories, Duration, NotificationTerm, NotificationBackground)

struct EmotesConfigComponent {
    std::vector<AssetReference> EmoteAssets;
};
FIELDS(EmotesConfigComponent, EmoteAssets)

IN_BACKUP(ActiveCommunemote)

}

namespace Drovix::Communication::Inputs {

struct UseCommunemote {
    Communication::Communemote Communemote;
};
FIELDS(UseCommunemote, Communemote)

}

namespace Drovix::Communication::UI {

struct CommunemotesOverlay {
    ECommunemoteType SelectedType = ECommunemoteType::HQ;
};
FIELDS(CommunemotesOverlay, SelectedType)

struct EmotesOverlay {};
FIELDS(EmotesOverlay)

}

namespace Drovix::Communication::UI::Inputs {

struct OpenCommunemotesOverlay {};
FIELDS(OpenCommunemotesOverlay)

struct HideCommunemotesOverlay {};
FIELDS(HideCommunemotesOverlay)

struct OpenEmotesOverlay {};
FIELDS(OpenEmotesOverlay)

struct HideEmotesOverlay {};
FIELDS(HideEmotesOverlay)

}
