/*
 * Sends a token request as an input, again and again, until its answer is here. The handler passes
 * every answer to the subscribers of its role, and each request keeps only the one with its own
 * id.
 */
#include "presentation/audio/voice/TokenRequest.h"

#include "core/systems/Scheduled.h"
#include "engine/Loop.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Audio::Voice {

using Inputs::VoiceTokenAnswer;

namespace {

/// State of a client's role.
struct TokenAnswers {
    uint32_t LastRequestId = 0;
    JAction<VoiceTokenAnswer> OnAnswer;
};

}

// The request is filled before the subscription, whose callback compares ids with it. Ids are
// counted per role and begin at 1.
TokenRequest::TokenRequest(Contexts& p_role, Text p_user, Text p_channel, Text p_serviceTime)
    : m_role(p_role),
      m_request{++p_role.State<TokenAnswers>().LastRequestId, std::move(p_user), std::move(p_channel),
                std::move(p_serviceTime)},
      m_answers(p_role.State<TokenAnswers>().OnAnswer.Subscribe([this](const VoiceTokenAnswer& p_answer) {
          if (p_answer.RequestId == m_request.RequestId) m_answer = p_answer;
      })) {}

const VoiceTokenAnswer* TokenRequest::Poll() {
    if (m_answer) return &*m_answer;
    if (Engine::GameTime() < m_nextAsking) return nullptr;
    m_nextAsking = Engine::GameTime() + 1;
    CreateInput(m_role, m_request);
    return nullptr;
}

struct VoiceTokenAnswerHandler : CommandHandler<VoiceTokenAnswer> {
    void Handle(const VoiceTokenAnswer& p_answer, const Command&) override {
        Role().State<TokenAnswers>().OnAnswer.Invoke(p_answer);
    }
};

}

SCHEDULED(Audio::Voice::VoiceTokenAnswerHandler)
