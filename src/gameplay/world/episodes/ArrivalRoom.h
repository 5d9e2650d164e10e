// Friends arrive together. They must not stand inside each other and, if there is room, not right before each other's
// eyes.
#pragma once
#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "data/body/TransformCommands.h"

namespace Drovix::Episodes {

inline constexpr float ELBOW_ROOM = 1.2f;  ///< metres between two players

inline bool HasBeforeEyes(const Transforms::Teleport& p_viewer, Vector3 p_place) {
    constexpr float FARTHEST = 7, SLOPE = 0.45f;
    const Vector3 away = p_place - p_viewer.Destination;
    const float ahead = Dot(away, p_viewer.Rotation * FORWARD), aside = Dot(away, p_viewer.Rotation * RIGHT);
    return ahead > 0 && ahead < FARTHEST && std::abs(aside) < ELBOW_ROOM / 2 + ahead * SLOPE;
}

inline bool Sees(const Transforms::Teleport& p_viewer, Vector3 p_place) {
    constexpr float COSINE = 0.8f;  // 37 degrees from the middle of the picture: in sight in the narrowest window, too
    const Vector3 away = p_place - p_viewer.Destination;
    return Dot(away, p_viewer.Rotation * FORWARD) > COSINE * away.Length();
}

/// A player who is there already.
struct Neighbour {
    Transforms::Teleport Place;
    bool IsFriend = false;
};

/// Draws places until one is in nobody's way. Otherwise returns the best of them. With p_isToMeet, players should also
/// see each other. A friend counts more than all strangers of a full village, but nobody stands inside anybody. As long
/// as a place doesn't suit a friend, or is inside somebody, more tries are worth it. p_draw gets the number of tries
/// that found no room at all, so that it can look further away.
Transforms::Teleport FindRoom(std::span<const Neighbour> p_others, bool p_isToMeet, auto&& p_draw) {
    constexpr int TRIES = 40, TRIES_FOR_ROOM = 80, TRIES_FOR_FRIENDS = 400;
    constexpr int INSIDE = 1'000'000, FRIEND = 10'000, BEFORE_EYES = 2;
    // Each try looks at everybody there. So in a full village, strangers are worth few tries.
    const bool hasFriend = std::ranges::any_of(p_others, &Neighbour::IsFriend);
    Transforms::Teleport best;
    int least = std::numeric_limits<int>::max(), failures = 0;
    const auto most = [&] {
        return hasFriend && least >= FRIEND ? TRIES_FOR_FRIENDS : least >= INSIDE ? TRIES_FOR_ROOM : TRIES;
    };
    for (int i = 0; least > 0 && i < most(); ++i) {
        const Transforms::Teleport arrival = p_draw(failures);
        int trouble = 0;
        for (const auto& [other, isFriend] : p_others) {
            if (trouble >= least) break;
            if (Distance(other.Destination, arrival.Destination) < ELBOW_ROOM) trouble += INSIDE;
            int discomfort = BEFORE_EYES * HasBeforeEyes(other, arrival.Destination);
            discomfort += BEFORE_EYES * HasBeforeEyes(arrival, other.Destination);
            if (p_isToMeet) discomfort += !Sees(other, arrival.Destination) + !Sees(arrival, other.Destination);
            trouble += discomfort * (isFriend ? FRIEND : 1);
        }
        if (trouble < least) {
            least = trouble;
            best = arrival;
        }
        failures += least >= INSIDE;
    }
    return best;
}

}
