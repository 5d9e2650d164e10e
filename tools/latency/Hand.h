/*
 * Plays the part of mouse and keyboard by pushing SDL events into the queue that the game reads.
 * Act runs a list of such moves on a thread, and HasActed tells when it is through.
 */
#pragma once
#include <SDL2/SDL.h>

#include <atomic>
#include <functional>
#include <thread>

#include "engine/Clock.h"

namespace Drovix::Crowd {

/// The player's hand acts on a thread of its own, because a hand doesn't wait for the game.
class Hand {
public:
    ~Hand() { Rest(); }
    void Act(std::function<void()> p_act) {
        // Waits for the last act, because assigning to a thread that is still joinable ends the
        // program.
        Rest();
        // Cleared before the thread starts, so that HasActed can't answer for the act before.
        m_hasActed = false;
        m_thread = std::thread([this, act = std::move(p_act)] {
            act();
            m_hasActed = true;
        });
    }
    bool HasActed() const { return m_hasActed; }

    static void Key(SDL_Keycode p_key, SDL_Scancode p_place, bool p_isDown) {
        SDL_Event event{.key = {.type = p_isDown ? uint32_t{SDL_KEYDOWN} : uint32_t{SDL_KEYUP}}};
        event.key.keysym.sym = p_key;
        event.key.keysym.scancode = p_place;
        SDL_PushEvent(&event);
    }
    static void Button(bool p_isDown) {
        SDL_Event event{.button = {.type = p_isDown ? uint32_t{SDL_MOUSEBUTTONDOWN} : uint32_t{SDL_MOUSEBUTTONUP}}};
        event.button.button = SDL_BUTTON_LEFT;
        SDL_PushEvent(&event);
    }
    static void Move(int p_counts) {
        SDL_Event event{.motion = {.type = SDL_MOUSEMOTION}};
        event.motion.xrel = p_counts;
        SDL_PushEvent(&event);
    }
    static void Wait(double p_seconds) { Engine::SleepFor(std::chrono::nanoseconds(int64_t(p_seconds * 1e9))); }

private:
    void Rest() {
        if (m_thread.joinable()) m_thread.join();
    }
    std::thread m_thread;
    std::atomic<bool> m_hasActed = true;
};

}
