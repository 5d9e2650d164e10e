// Faults that players report, and the data with which we find them.
#pragma once
#include <cstdint>
#include <vector>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Reporting {

/// The process's memory, in mebibytes.
struct MemoryInfo {
    // Signed 64-bit numbers. DebugMemoryEvent has the same four names in 32 bits, so a copy from
    // here to there narrows them.
    int64_t MonoHeap = 0;
    int64_t MonoUsed = 0;
    int64_t TotalAllocated = 0;
    int64_t TotalReserved = 0;
};
FIELDS(MemoryInfo, MonoHeap, MonoUsed, TotalAllocated, TotalReserved)
COMPONENT(MemoryInfo, .Game = {486}, .IsUnique = true, .InBackup = true)

enum class EUserReportState : uint8_t {
    Idle = 0,
    WaitingInput = 1,
    SubmittingUserReport = 2,
    Submitted = 3,
    Error = 4
};
// A macro cannot read the enum, so a new state has to be added to both lists.
VALUES(EUserReportState, Idle, WaitingInput, SubmittingUserReport, Submitted, Error)

}

namespace Drovix::Reporting::Inputs {

struct OpenUserReportMenu {};
FIELDS(OpenUserReportMenu)
COMPONENT(OpenUserReportMenu, .Commands = {144})

struct SubmitUserReport {
    Text Summary;
    Text Category;
    Text Description;
};
FIELDS(SubmitUserReport, Summary, Category, Description)
COMPONENT(SubmitUserReport, .Commands = {145})

struct CancelUserReport {};
FIELDS(CancelUserReport)
COMPONENT(CancelUserReport, .Commands = {143})

}

namespace Drovix::Reporting::UI {

struct UserReportMenu {};
FIELDS(UserReportMenu)
COMPONENT(UserReportMenu, .UI = {124}, .IsUnique = true)

struct UserReportState {
    EUserReportState ReportState = EUserReportState::Idle;
};
// The state and the upload's progress are separate components, each with its own Changed number:
// the progress can move on without a change of the state.
FIELDS(UserReportState, ReportState)
COMPONENT(UserReportState, .UI = {.Number = 127, .Changed = 275})

struct UserReportProgress {
    float Upload = 0;  ///< 1: all sent
};
FIELDS(UserReportProgress, Upload)
COMPONENT(UserReportProgress, .UI = {.Number = 125, .Changed = 274})

struct UserReportScreenshotData {
    // The encoded image itself, owned by this component: copying the component copies all its
    // bytes.
    std::vector<uint8_t> ScreenshotData;  ///< a JPEG
};
FIELDS(UserReportScreenshotData, ScreenshotData)
COMPONENT(UserReportScreenshotData, .UI = {126})

struct ReportScreenshotsTaken {};
// Empty: being there is its whole message. The bytes of an image are in UserReportScreenshotData.
FIELDS(ReportScreenshotsTaken)
COMPONENT(ReportScreenshotsTaken, .UI = {123})

}
