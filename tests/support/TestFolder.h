/*
 * Makes a uniquely named folder under the system's temporary directory, serves as the path to it,
 * and removes it with its contents on destruction.
 */
#pragma once
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <system_error>

namespace Drovix {

/// An empty folder that is gone when its test ends, however that ends.
struct TestFolder : std::filesystem::path {
    TestFolder() : path(Make()) {}
    ~TestFolder() {
        // With an error code, file system failures do not throw, and an exception leaving a
        // destructor would end the process.
        std::error_code ignored;
        std::filesystem::remove_all(*this, ignored);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

private:
    static std::string Make() {
        std::string name = std::filesystem::temp_directory_path() / "marrowvale-test-XXXXXX";
        if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
        return name;
    }
};

}
