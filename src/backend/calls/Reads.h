#pragma once
#include "backend/calls/Call.h"

namespace Drovix::DB {

/// A call that only reads has failed, and may bring its answer later: it was not carried out, or the answer was late.
inline bool MayBeReadLater(EStatus p_status) {
    return p_status == EStatus::DeadlineExceeded || WasNotCarriedOut(p_status);
}

}
