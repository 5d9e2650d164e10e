// The client that watches a cinematic loads its sequence, reports that it is ready, and then plays the sequence by the
// cinematic's timer.
#include "core/assets/AssetLoad.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/BetweenTicks.h"
#include "core/views/Listed.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/cinematics/CinematicUI.h"
#include "data/cinematics/Cinematics.h"
#include "data/realm/Realms.h"
#include "data/ui/Overlays.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/sound/AudioListener.h"
#include "engine/timeline/Tracks.h"
#include "gameplay/realm/RealmUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/cinematics/Watching.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Cinematics {

using namespace Cinematics::Inputs;
using Engine::ETimelineWrap;
using Engine::TimelinePlayer;
using Players::LocalPlayer;
using Times::Duration;

// Takes a cinematic from the local player's reference to a playing sequence. CinematicView loads
// and clones the sequence and reports CinematicReady; the handler stores the report as
// CinematicLoaded, and CinematicStarter then requests the start. From there CinematicPlayingView
// sets the timeline by the entity's timer and asks for the end, while CinematicCamera hands its
// pose to the game's camera. The lookup here returns null without a local player, without a
// reference, or when no entity has the referenced id.
GameEntity* PresentCinematic(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return player && player->Has<CinematicRef>() ? p_game.Find<Indices::Id>(player->Get<CinematicRef>().Id) : nullptr;
}

// The report is sent repeatedly, so it replaces an earlier one. A report for a cinematic that no
// longer exists is dropped.
struct CinematicReadyHandler : CommandHandler<CinematicReady> {
    void Handle(const CinematicReady& p_ready, const Command&) override {
        if (GameEntity* cinematic = Game().Find<Indices::Id>(p_ready.CinematicId))
            cinematic->Replace<CinematicLoaded>({p_ready.StartTickOffset, p_ready.Duration});
    }
};

// Makes a new request on each update for as long as the local player has a reference.
struct CinematicCameraActivator : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, CinematicRef>();
    void Update(GameEntity&) {
        Game().CreateEntity().Add<Cameras::CurrentCameraTypeRequest>({Cameras::ECameraType::Cinematic});
    }
};

// Only the cinematic that the local player watches is marked, so the views of others are not
// requested here.
struct CinematicShouldLoadViewEnabler : DrovSystem {
    void Execute() {
        if (GameEntity* cinematic = PresentCinematic(Game())) cinematic->Set<Views::ShouldLoadView>(true);
    }
};

// Keeps one unique entity with the key of the cinematic that follows the playing one. Without a
// successor the entity is destroyed, with another key it is replaced, and with the same key it is
// left alone.
struct InCinematicSequenceUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Cinematic, CinematicPlaying>();

    void Update(GameEntity& p_cinematic) {
        const auto* next = p_cinematic.TryGet<NextCinematic>();
        GameEntity* known = Game().UniqueEntity<InCinematicSequence>();
        if (!next && known) known->Set<Destroyed>(true);
        if (next && (!known || known->Get<InCinematicSequence>().NextCinematicRuntimeKey != next->Asset.RuntimeKey()))
            Game().ReplaceUnique<InCinematicSequence>({next->Asset.RuntimeKey()});
    }
};

// Covers the case in which the player loses the reference while a successor is still noted; the
// updater above looks only at playing cinematics.
struct InCinematicSequenceRemover : DrovSystem {
    static constexpr auto Whom = AllOf<InCinematicSequence>();
    // Update dereferences the local player without a check.
    bool IsReady() { return Game().Is<LocalPlayer>(); }
    void Update(GameEntity& p_sequence) {
        if (!LocalPlayerOf(Game())->Has<CinematicRef>()) p_sequence.Set<Destroyed>(true);
    }
};

// NoneOf makes this repeat until the start time has appeared on the cinematic, and then stop.
struct CinematicStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Cinematic, CinematicLoaded>().NoneOf<CinematicStartTime>();
    void Update(GameEntity& p_cinematic) {
        const auto [offset, length] = p_cinematic.Get<CinematicLoaded>();
        CreateInput<CinematicPlay>(Role(), {p_cinematic.Get<Id>().Value, TimeHelpers::Now(Role()), offset, length});
    }
};

// An overlay entity alone is not enough: Watcher reads the instance of its view as well.
static bool HasOverlay(Contexts& p_client) {
    const UIEntity* overlay = p_client.uI.UniqueEntity<UI::CinematicUI>();
    return overlay && overlay->Has<Views::ViewPrefabInstance>();
}

class CinematicView final : public ViewOf<GameEntity, Cinematic> {
public:
    // Null while the view is not linked, which leaves a Watcher without a client.
    Contexts* Client() const { return IsLinked() ? &Role() : nullptr; }

private:
    void OnChanged(GameEntity&, const Cinematic& p_cinematic) override {
        const std::string key(View(p_cinematic.CinematicAsset.RuntimeKey()));
        // Other fields of the component may change while the sequence plays; only another asset
        // may restart the loading.
        if (m_asset && m_asset->Key() == key) return;
        // The old routine reads m_asset and sets m_sequence, so it has to stop before either is
        // replaced.
        m_loading.Stop();
        if (m_sequence) m_sequence->Destroy();
        m_asset = Assets::GetOrLoadAssetAsync(key);
        m_loading.Start(Load());
    }
    void OnRemoved(GameEntity&, Removed<Cinematic>) override {}

    // Runs through the whole preparation: wait for asset and overlay, clone, describe the
    // timeline, wait for the world, then report until the cinematic has started.
    Engine::Routine Load() {
        // The parts of a sequence find their client through its overlay.
        while (!m_asset->IsDone() || !HasOverlay(Role())) co_await Engine::NextFrame();
        if (m_asset->Prefab()) m_sequence = m_asset->Prefab()->Clone(&Owner());
        TimelinePlayer* player = m_sequence ? m_sequence->Find<TimelinePlayer>() : nullptr;
        if (!player) co_return GiveUp();
        // Takes the time out of the player's own hands, so that nothing plays before
        // CinematicPlayingView sets it.
        player->IsManual = true;
        const Engine::TimelineSettings& settings = player->Get();
        // Only a timeline that doesn't wrap has a length to report; the other wrap modes report 0.
        const float length = settings.Wrap == ETimelineWrap::None ? static_cast<float>(player->Length()) : 0;
        // A negative initial time counts as 0. Otherwise seconds become ticks: 1.5 s is one and a
        // half times TICKS_PER_SECOND.
        const CinematicReady ready{
            Entity().Get<Id>().Value,
            ToInteger<uint32_t>(std::max(settings.InitialTime, 0.f) * Duration::TICKS_PER_SECOND),
            Duration::FromSeconds(length)};

        // The cinematic's tiles are requested one tick after its entity was created.
        do co_await Engine::NextFrame();
        while (!IsWorldLoaded());
        // Reports in each frame until both components are there, so a report without effect is
        // followed by another.
        for (; !Entity().Has<CinematicStartTime>() || !Entity().Has<CinematicLoaded>(); co_await Engine::NextFrame())
            CreateInput(Role(), ready);
    }

    /// Ends a cinematic that can't be loaded: otherwise the player would wait at the origin for ever.
    void GiveUp() const {
        // Tells three failures apart: a cloned sequence without a player, a load that failed, and
        // a load that finished without a prefab.
        JDebug::LogError("Failed to load cinematic: " + (m_sequence ? m_asset->Key() + " has no TimelinePlayer"
                                                         : m_asset->HasFailed() ? m_asset->Key()
                                                                                : "NULL result"));
        CreateInput<CinematicStop>(Role(), {Entity().Get<Id>().Value, false});
    }

    // The loading screen must be down too, or the cinematic would start behind it.
    bool IsWorldLoaded() const {
        GameContext& game = Role().game;
        return Realms::RealmUtil::AreTilesLoaded(game.GetGroup(AllOf<Realms::Tile, Views::ShouldLoadView>()), game) &&
               !Drovix::UI::IsLoadingScreenUp(Role().uI);
    }

    std::shared_ptr<Assets::AssetLoad> m_asset;
    Engine::Ref<Engine::Object> m_sequence;
    Views::LinkedRoutine m_loading{*this};
};

// Finds the client through the CinematicView above the given object. Without a client or a ready
// overlay the overlay members are not assigned. Load waits for the overlay before it clones, so
// that the parts of a sequence find it here.
Watcher::Watcher(const Engine::Object& p_partOfSequence) {
    const auto* view = p_partOfSequence.FindAbove<CinematicView>();
    m_client = view ? view->Client() : nullptr;
    if (!m_client || !HasOverlay(*m_client)) return;
    m_overlay = m_client->uI.UniqueEntity<UI::CinematicUI>();
    m_overlayView = m_overlay->Get<Views::ViewPrefabInstance>().Instance;
}

class CinematicPlayingView final : public ViewOf<GameEntity> {
    void OnLateUpdate() override {
        if (!IsLinked() || !FindPlayer()) return;
        const bool isPlaying = Entity().Is<CinematicPlaying>();
        // Set in each frame, so a pause and its end are taken over without an event.
        isPlaying ? m_player->Play() : m_player->Pause();
        // A looping timeline runs by its own clock, and the elapsed time is not applied to it. It
        // therefore never asks for its end here.
        if (m_player->Get().Wrap == ETimelineWrap::Loop)
            m_player->IsManual = false;
        else if (const std::optional<Duration> elapsed = Elapsed())
            ShowAt(*elapsed);
        // Advancing by 0 seconds in a pause keeps the pose where it is.
        if (m_animator) m_animator->Advance(isPlaying ? Engine::FrameSeconds() : 0);
    }

    // The sequence is cloned some time after this view is linked, so the search is repeated until
    // it succeeds and the result is kept.
    bool FindPlayer() {
        if (m_player) return true;
        m_player = Owner().FindBelow<TimelinePlayer>();
        m_animator = m_player ? m_player->BoundAnimator() : nullptr;
        // The animator is advanced by hand in OnLateUpdate; left enabled, it would move on by
        // itself as well.
        if (m_animator) m_animator->SetEnabled(false);
        return static_cast<bool>(m_player);
    }

    /// How long the cinematic has played. It also works in a pause, because a client that comes back during a pause
    /// must show what it waits for.
    std::optional<Duration> Elapsed() const {
        const auto* start = Entity().TryGet<CinematicStartTime>();
        const auto* offset = Entity().TryGet<CinematicTimeOffset>();
        // In a pause the time stands still at the tick where the pause began. With a start at 100,
        // an offset of 20 ticks and a pause from tick 180, 60 ticks have been played.
        if (start && offset && Entity().Has<CinematicPaused>())
            return Duration::Between(start->Tick + offset->Ticks, offset->LastOffsetStartTick);
        // Without a start or a timer there is no time to show, and the player keeps the one it
        // has.
        if (start && Entity().Has<Times::Timer>()) return TimeHelpers::GetElapsed(Entity().Get<Times::Timer>(), Role());
        return std::nullopt;
    }

    void ShowAt(Duration p_elapsed) {
        const double length = m_player->Length();
        // The time between ticks is smoothed for display and held at the length, so a timeline
        // that has run out rests on its last frame.
        m_player->SetTime(std::min<double>(m_seconds.Show(Now(), p_elapsed.Seconds()), length));
        m_player->Evaluate();
        // The end is judged by the timer's own time and not by the smoothed one. Only a timeline
        // without wrapping ends.
        const bool isOver = p_elapsed.Seconds() >= length && m_player->Get().Wrap == ETimelineWrap::None;
        // Frames come faster than ticks may; the request is sent once per tick for as long as the
        // cinematic remains.
        if (isOver && IsNewTick()) CreateInput<CinematicEnd>(Role(), {Entity().Get<Id>().Value});
    }

    Engine::Ref<TimelinePlayer> m_player;
    Engine::Ref<Engine::Animator> m_animator;
    Views::BetweenTicks<float> m_seconds;  // the timer counts ticks
};

}

namespace Drovix::Timeline {

/// Marks a camera that never draws. The game's cinematic camera copies its pose and its field of view.
class CinematicCamera final : public Engine::Component {
    void OnAwake() override {
        if (m_camera) m_camera->SetEnabled(false);
        if (m_ears) m_ears->SetEnabled(false);
    }
    // The search goes upwards, so it needs the clone to be in its place under the CinematicView.
    void OnStart() override { m_watcher = Cinematics::Watcher(Owner()); }

    void OnLateUpdate() override {
        const GameEntity* entity =
            m_watcher ? m_watcher.Client().game.UniqueEntity<Cameras::CinematicCamera>() : nullptr;
        // While another camera of the game is active, its cinematic camera is left alone.
        if (!entity || !entity->Is<Cameras::ActiveCamera>() || !entity->Has<Views::ViewPrefabInstance>()) return;
        Engine::Object* object = entity->Get<Views::ViewPrefabInstance>().Instance.Get();
        if (!object || !m_camera) return;
        object->SetWorldPosition(Owner().WorldPosition());
        object->SetWorldRotation(Owner().WorldRotation());
        // The camera is looked up again when the view's instance has been exchanged for another
        // object.
        if (!m_shown || &m_shown->Owner() != object) m_shown = object->Find<Engine::Camera>();
        if (m_shown)
            m_shown->Change(
                [&](Engine::CameraSettings& p_settings) { p_settings.FieldOfView = m_camera->Get().FieldOfView; });
    }

    OptionalPart<Engine::Camera> m_camera{*this};
    OptionalPart<Engine::AudioListener> m_ears{*this};
    Engine::Ref<Engine::Camera> m_shown;  // the game's own cinematic camera
    Cinematics::Watcher m_watcher;
};

struct CameraTrack final : Engine::FieldTrack<Engine::Camera> {};

}

SCHEDULED(Cinematics::CinematicReadyHandler)
SCHEDULED(Cinematics::CinematicCameraActivator)
SCHEDULED(Cinematics::CinematicShouldLoadViewEnabler)
SCHEDULED(Cinematics::InCinematicSequenceUpdater)
SCHEDULED(Cinematics::InCinematicSequenceRemover)
SCHEDULED(Cinematics::CinematicStarter)
LISTED(Cinematics::CinematicView)
LISTED(Cinematics::CinematicPlayingView)
LISTED(Timeline::CinematicCamera)
LISTED(Timeline::CameraTrack)
LISTED(Engine::TimelinePlayer)
LISTED(Engine::ActivationTrack)
LISTED(Engine::MotionTrack)
LISTED(Engine::AnimatorTrack)
