/*
 * Sends protobuf's own messages to JDebug, errors and worse as errors, the rest as warnings,
 * without their source position.
 */
#include "backend/calls/LibraryLog.h"

#include <google/protobuf/stubs/logging.h>

#include <string>

#include "core/base/JDebug.h"

namespace Drovix::DB {

void TakeLibraryLog() {
    using namespace google::protobuf;
    SetLogHandler([](LogLevel p_level, const char*, int, const std::string& p_text) {
        p_level >= LOGLEVEL_ERROR ? JDebug::LogError(p_text) : JDebug::LogWarning(p_text);
    });
}

}
