#pragma once
#include "backend/calls/Call.h"
#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"
#include "engine/Routine.h"

namespace Drovix::DB {

/// A system that consumes the entities with one kind of request and handles each in a routine of its own. Requests wait
/// until the role can call METHOD.
template <class TRequest, const auto& METHOD>
class ARequestHandler : public DrovSystem {
public:
    static constexpr auto Whom = AllOf<TRequest>().template NoneOf<Destroyed>();
    bool IsReady() const { return CanCall(DBIO(), METHOD); }
    void Update(DBIOEntity& p_request) {
        p_request.Set<Destroyed>(true);
        m_routines.Start(Handle(p_request.Get<TRequest>()));
    }

protected:
    ~ARequestHandler() = default;
    virtual Engine::Routine Handle(TRequest p_request) = 0;

private:
    Engine::Routines m_routines;
};

}
