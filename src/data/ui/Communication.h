// Talking without typing: phrases to choose from, shown over the speaker, and emotes.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Communication {

/// The set of phrases that the overlay offers.
enum class ECommunemoteType : uint8_t { HQ = 0, Exploration = 1 };
VALUES(ECommunemoteType, HQ, Exploration)

/// One phrase.
struct Communemote {
    LocalizedString Text;
    // Two phrases are equal when their LocalizedString is, so one that arrives can be looked up in
    // the lists of CommunemotesConfigComponent.
    friend bool operator==(const Communemote&, const Communemote&) = default;
};
FIELDS(Communemote, Text)
WIRE_STRUCT(Communemote)

/// The phrase that a robot says.
struct EmoteLocalizedString {
    // Written with Drovix:: because the field has the type's own name, and C++ does not let a name
    // change its meaning within a class.
    Drovix::LocalizedString LocalizedString;
};
FIELDS(EmoteLocalizedString, LocalizedString)

/// Stands on a player, and has the phrase in the bubble overhead.
struct ActiveCommunemote {
    Communication::Communemote Communemote;
    // A point in time, while the Duration in CommunemotesConfigComponent is a span: getting from
    // one to the other takes the current tick and a conversion.
    uint32_t EndTick = 0;
};
FIELDS(ActiveCommunemote, Communemote, EndTick)
COMPONENT(ActiveCommunemote, .Game = {.Number = 310, .Changed = 9, .Removed = 10}, .Key = 102, .InBackup = true)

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
COMPONENT(CommunemotesConfigComponent, .Config = {20}, .IsUnique = true)

struct EmotesConfigComponent {
    std::vector<AssetReference> EmoteAssets;
};
FIELDS(EmotesConfigComponent, EmoteAssets)
COMPONENT(EmotesConfigComponent, .Config = {21}, .IsUnique = true)

}

namespace Drovix::Communication::Inputs {

struct UseCommunemote {
    // The phrase itself, not its place in a category, so a new order of the lists does not change
    // what the command means. The INPUT line gives it 128 bytes, which bounds the phrase's size.
    Communication::Communemote Communemote;
};
FIELDS(UseCommunemote, Communemote)
COMPONENT(UseCommunemote, .Commands = {68}, .Key = 286)
INPUT(UseCommunemote, .From = Player, .PerTick = 4, .Bytes = 128, .MustArrive = true)

}

namespace Drovix::Communication::UI {

struct CommunemotesOverlay {
    // HQ until another set is chosen. A change of the choice has its own number, 22; EmotesOverlay
    // has no fields and no such number.
    ECommunemoteType SelectedType = ECommunemoteType::HQ;
};
FIELDS(CommunemotesOverlay, SelectedType)
COMPONENT(CommunemotesOverlay, .UI = {.Number = 60, .Changed = 22}, .IsUnique = true)

struct EmotesOverlay {};
FIELDS(EmotesOverlay)
COMPONENT(EmotesOverlay, .UI = {61}, .IsUnique = true)

}

namespace Drovix::Communication::UI::Inputs {

// No INPUT line, unlike UseCommunemote: the four commands for opening and hiding carry nothing,
// and declare no sender, rate or size here.
struct OpenCommunemotesOverlay {};
FIELDS(OpenCommunemotesOverlay)
COMPONENT(OpenCommunemotesOverlay, .Commands = {71})

struct HideCommunemotesOverlay {};
FIELDS(HideCommunemotesOverlay)
COMPONENT(HideCommunemotesOverlay, .Commands = {69})

struct OpenEmotesOverlay {};
FIELDS(OpenEmotesOverlay)
COMPONENT(OpenEmotesOverlay, .Commands = {72})

struct HideEmotesOverlay {};
FIELDS(HideEmotesOverlay)
COMPONENT(HideEmotesOverlay, .Commands = {70})

}
