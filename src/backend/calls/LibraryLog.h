#pragma once

namespace Drovix::DB {

/// The protobuf library complains about texts that players have sent. From now on it does so in our log, which limits
/// repeated lines.
void TakeLibraryLog();

}
