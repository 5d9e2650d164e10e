// An empty scene for each test, and its log.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "engine/Log.h"
#include "engine/Loop.h"
#include "engine/Object.h"

namespace Drovix::Engine {

using Texts = std::vector<std::string>;

class TestScene : public testing::Test {
public:
    ~TestScene() override { ClearScenes(); }

    /// The events since the last call, in order.
    Texts Happened() { return std::exchange(Events, {}); }

    Texts Events;
    LogCapture Log;
};

}
