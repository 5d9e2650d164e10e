// Faults that players report, and what we look at to find them.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Reporting {

/// In mebibytes.
struct MemoryInfo {
    int64_t MonoHeap = 0;
    int64_t MonoUsed = 0;
    int64_t TotalAllocated = 0;
    int64_t TotalReserved = 0;
};
FIELDS(MemoryInfo, MonoHeap, MonoUsed, TotalAllocated, TotalReserved)

enum class EUserReportState : uint8_t {
    Idle = 0,
    WaitingInput = 1,
    SubmittingUserReport = 2,
    Submitted = 3,
    Error = 4
};
VALUES(EUserReportState, Idle, WaitingInput, SubmittingUserReport, Submitted, Error)

IN_BACKUP(MemoryInfo)

}

namespace Drovix::Reporting::Inputs {

struct OpenUserReportMenu {};
FIELDS(OpenUserReportMenu)

struct SubmitUserReport {
    Text Summary;
    Text Category;
    Text Description;
};
FIELDS(SubmitUserReport, Summary, Category, Description)

struct CancelUserReport {};
FIELDS(CancelUserReport)

}

namespace Drovix::Reporting::UI {

struct UserReportMenu {};
FIELDS(UserReportMenu)

struct UserReportState {
    EUserReportState ReportState = EUserReportState::Idle;
};
FIELDS(UserReportState, ReportState)

struct UserReportProgress {
    float Upload = 0;  ///< 1: all sent
};
FIELDS(UserReportProgress, Upload)

struct UserReportScreenshotData {
    std::vector<uint8_t> ScreenshotData;  ///< a JPEG
};
FIELDS(UserReportScreenshotData, ScreenshotData)

struct ReportScreenshotsTaken {};
FIELDS(ReportScreenshotsTaken)

}
