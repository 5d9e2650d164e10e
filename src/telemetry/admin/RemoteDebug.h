#pragma once
#include <string>

#include "data/telemetry/AdminCommands.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Debugging {

/// Writes lines of a server into the logs of all its clients. It helps when you test with a phone in your hand.
struct RemoteDebug : CommandHandler<Inputs::DebugLog> {
    enum ELevel : uint16_t { Line = 0, Warning = 1, Error = 2 };

    static void Log(Contexts& p_server, uint16_t p_level, std::string p_content);
    static void Log(Contexts& p_server, std::string p_content) { Log(p_server, Line, std::move(p_content)); }
    static void LogWarning(Contexts& p_server, std::string p_content) { Log(p_server, Warning, std::move(p_content)); }
    static void LogError(Contexts& p_server, std::string p_content) { Log(p_server, Error, std::move(p_content)); }

    void Handle(const Debugging::Inputs::DebugLog& p_line, const Command&) override;
};

}
