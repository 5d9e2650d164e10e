#pragma once
#include "backend/calls/Call.h"

namespace Drovix::DB {

/// For failed calls that only read. True when another attempt may succeed: the call was not carried out, or its answer
/// was late.
inline bool MayBeReadLater(EStatus p_status) {
    return p_status == EStatus::DeadlineExceeded || WasNotCarriedOut(p_status);
}

}
