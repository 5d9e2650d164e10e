// The overlays of the program, each made once from its template, and the loading screen.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "ecs/Fwd.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI {

/// Templates.
struct OverlayConfigComponent {
    AssetReference ScreenEffect;
    AssetReference Hit;
    AssetReference KnockOut;
    AssetReference Onboarding;
    AssetReference TimedSession;
    AssetReference LoadingScreen;
    AssetReference Pins;
    AssetReference Holdable;
    AssetReference InfoWindow;
    AssetReference Hints;
    AssetReference Instructions;
    AssetReference Map;
    AssetReference KOFeedbackOverlay;
    AssetReference HQ;
    AssetReference PlayerInfo;
    AssetReference PointOfInterest;
    AssetReference EpisodeResults;
    AssetReference SpeakingIndicator;
    AssetReference Communemotes;
    AssetReference Emotes;
    AssetReference Abilities;
    AssetReference CardsBooster;
    AssetReference GettingReward;
};
FIELDS(OverlayConfigComponent, ScreenEffect, Hit, KnockOut, Onboarding, TimedSession, LoadingScreen, Pins, Holdable,
       InfoWindow, Hints, Instructions, Map, KOFeedbackOverlay, HQ, PlayerInfo, PointOfInterest, EpisodeResults,
       SpeakingIndicator, Communemotes, Emotes, Abilities, CardsBooster, GettingReward)
COMPONENT(OverlayConfigComponent, .Config = {56}, .IsUnique = true)

/// If there are several requests, the screen shows the one with the lowest reason.
enum class ELoadingScreenReason : int32_t {
    None = 0,
    InfirmaryLoading = 1,
    TeleportToVanLoading = 2,
    CinematicTilesLoading = 3,
    BackToTownLoading = 4,
    CurrentTileLoading = 5,
    NetworkConnection = 6,
};
VALUES(ELoadingScreenReason, None, InfirmaryLoading, TeleportToVanLoading, CinematicTilesLoading, BackToTownLoading,
       CurrentTileLoading, NetworkConnection)

/// The state of the loading screen.
struct LoadingScreen {
    AssetReference BackgroundTexture;
    Drovix::Text Text;
    Drovix::Text AdditionalText;
    SpriteReference Icon;
};
FIELDS(LoadingScreen, BackgroundTexture, Text, AdditionalText, Icon)
COMPONENT(LoadingScreen, .UI = {.Number = 180, .Changed = 219}, .IsUnique = true)

/// The loading screen is up while there is one of these.
struct LoadingScreenRequest {
    AssetReference BackgroundTexture;
    Drovix::Text Text;
    SpriteReference Icon;
    float Delay = 0;  ///< seconds after which the request is dropped; 0: never
    ELoadingScreenReason Reason = ELoadingScreenReason::None;
};
FIELDS(LoadingScreenRequest, BackgroundTexture, Text, Icon, Delay, Reason)
COMPONENT(LoadingScreenRequest, .UI = {181})

bool IsLoadingScreenUp(UIContext& p_ui);

struct LoadingScreenConfigComponent {
    AssetReference WorldLoadingBg;
    AssetReference BackToTownBg;
};
FIELDS(LoadingScreenConfigComponent, WorldLoadingBg, BackToTownBg)
COMPONENT(LoadingScreenConfigComponent, .Config = {53}, .IsUnique = true)

}

namespace Drovix::Indices {

struct LoadingScreenRequest : Many<&UI::LoadingScreenRequest::Reason, In::UI> {};

}
