#include "presentation/audio/voice/TokenRequest.h"

#include "core/systems/Scheduled.h"
#include "engine/Loop.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Audio::Voice {

using Inputs::VoiceTokenAnswer;

static uint32_t s_lastId = 0;
static std::map<uint32_t, TokenRequest*> s_open;

TokenRequest::TokenRequest(Contexts& p_role, Text p_user, Text p_channel, Text p_serviceTime)
    : m_role(p_role), m_request{++s_lastId, std::move(p_user), std::move(p_channel), std::move(p_serviceTime)} {
    s_open[m_request.RequestId] = this;
}

TokenRequest::~TokenRequest() { s_open.erase(m_request.RequestId); }

const VoiceTokenAnswer* TokenRequest::Poll() {
    if (m_answer) return &*m_answer;
    if (Engine::GameTime() < m_nextAsking) return nullptr;
    m_nextAsking = Engine::GameTime() + 1;
    CreateInput(m_role, m_request);
    return nullptr;
}

struct VoiceTokenAnswerHandler : CommandHandler<VoiceTokenAnswer> {
    void Handle(const VoiceTokenAnswer& p_answer, const Command&) override {
        if (const auto open = s_open.find(p_answer.RequestId); open != s_open.end()) open->second->m_answer = p_answer;
    }
};

}

SCHEDULED(Audio::Voice::VoiceTokenAnswerHandler)
