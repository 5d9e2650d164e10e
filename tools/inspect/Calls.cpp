/*
 * Prints the table of backend calls as tab-separated rows under a header. Texts are copied into
 * strings because printf needs a terminating zero, and a deadline that counts 0 is printed as
 * "none".
 */
#include "data/backend/Calls.h"

#include <cstdio>
#include <string>

#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int PrintCalls(Arguments) {
    std::puts("service\tmethod\tkind\tendpoint\ttoken\tdeadline");
    for (const Backend::Call& call : Backend::CALLS)
        std::printf("%s\t%s\t%s\t%s\t%s\t%s\n", std::string(call.Service).c_str(), std::string(call.Method).c_str(),
                    call.Kind == Backend::ECallKind::Stream ? "stream" : "unary",
                    std::string(NameOf(call.Endpoint)).c_str(),
                    call.Secret == Backend::ESecret::Bearer ? "bearer" : "none",
                    call.Deadline.count() ? (std::to_string(call.Deadline.count()) + " s").c_str() : "none");
    return 0;
}

}
