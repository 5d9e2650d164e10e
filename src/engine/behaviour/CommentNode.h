#pragma once
#include <string>

#include "engine/Fields.h"

namespace Drovix::Engine {

/// An author's note in a behaviour tree. It is connected to nothing and never runs.
struct CommentNode {
    static constexpr int MAX_IN_CONNECTIONS = 0;
    static constexpr int MAX_OUT_CONNECTIONS = 0;

    std::string Comment;
    std::string Name() const { return Comment.empty() ? " <i>empty</i>" : Comment; }
};
FIELDS(CommentNode, Comment)

}
