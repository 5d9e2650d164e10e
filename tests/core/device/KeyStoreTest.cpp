#include "core/device/KeyStore.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "core/device/DeviceFile.h"
#include "engine/Log.h"
#include "tests/support/TestFolder.h"

namespace Drovix {
namespace {

namespace fs = std::filesystem;

class KeyStoreTest : public testing::Test {
protected:
    std::string Content(const char* p_file) const { return ReadDeviceFile(m_folder / p_file).value_or(""); }

    const TestFolder m_folder;
    const Replaced m_device{DeviceFolders::Current, DeviceFolders::Below(m_folder)};
};

TEST_F(KeyStoreTest, KeepsTexts) {
    KeyChainString token("Token");
    EXPECT_EQ(token.Value(), std::nullopt);
    EXPECT_EQ(KeyChain::GetString("Token"), "");
    token.SetValue("secret");
    KeyChain::SetString("Empty", "");
    EXPECT_EQ(token.Value(), "secret");
    EXPECT_TRUE(KeyChain::KeyExist("Empty"));
    token.DeleteValue();
    token.DeleteValue();
    EXPECT_FALSE(token.HasValue());
}

TEST_F(KeyStoreTest, SecretsAreSealedAndOfTheirUserOnly) {
    KeyChain::SetString("Token", "secret");
    EXPECT_EQ(Content("data/keychain").find("Token"), std::string::npos);
    EXPECT_EQ(Content("data/keychain").find("secret"), std::string::npos);
    for (const char* name : {"data", "keys", "data/keychain", "keys/keychain.key"}) {
        struct stat status {};
        ASSERT_EQ(stat((m_folder / name).c_str(), &status), 0) << name;
        EXPECT_EQ(status.st_mode & 077, 0u) << name;
    }
    const std::string first = Content("data/keychain");
    KeyChain::SetString("Token", "other");
    KeyChain::SetString("Token", "secret");
    EXPECT_NE(Content("data/keychain"), first) << "the same text must not be sealed the same way twice";
}

TEST_F(KeyStoreTest, AForgedOrForeignFileIsSetAside) {
    for (const char* broken : {"data/keychain", "keys/keychain.key"}) {
        KeyChain::SetString("Token", "secret");
        std::string content = Content(broken);
        content.back() ^= 1;
        WriteDeviceFile(m_folder / broken, content);

        const Engine::LogCapture log;
        EXPECT_FALSE(KeyChain::KeyExist("Token"));
        EXPECT_TRUE(log.Contains("keychain: cannot be understood, now named"));
        EXPECT_FALSE(Content("data/keychain.broken").empty());
        EXPECT_FALSE(KeyChain::KeyExist("Token"));
        EXPECT_EQ(log.Lines().size(), 1u);
    }
}

TEST_F(KeyStoreTest, WhatCannotBeReadIsNotOverwrittenAndNewValuesWait) {
    KeyChain::SetString("Token", "secret");
    fs::rename(m_folder / "keys/keychain.key", m_folder / "key");
    fs::create_directory(m_folder / "keys/keychain.key");
    {
        const Engine::LogCapture log;
        EXPECT_EQ(KeyChain::GetString("Token"), "");
        KeyChain::SetString("Other", "text");
        EXPECT_TRUE(log.Contains("Values of this device are not kept"));
        EXPECT_EQ(KeyChain::GetString("Other"), "text") << "a seen hint would come again and again";
    }
    fs::remove(m_folder / "keys/keychain.key");
    fs::rename(m_folder / "key", m_folder / "keys/keychain.key");
    DeviceStores::Finish();
    EXPECT_EQ(KeyChain::GetString("Token"), "secret");
    KeyChain::DeleteString("Token");
    EXPECT_EQ(KeyChain::GetString("Other"), "text") << "the next start would ask for the password";
}

TEST_F(KeyStoreTest, FlagsWithACacheWriteChangesOnly) {
    KeyChainBool seen("Seen", true, true);
    seen.SetValue(true);
    EXPECT_FALSE(KeyChain::KeyExist("Seen"));
    seen.SetValue(false);
    EXPECT_EQ(KeyChain::GetString("Seen"), "false");
    seen.DeleteValue();
    EXPECT_FALSE(seen.Value());
    seen.SetValue(false);
    EXPECT_EQ(KeyChain::GetString("Seen"), "false") << "lost at the next start";

    KeyChain::SetString("Seen", "True");
    EXPECT_FALSE(KeyChainBool("Seen", true, false).Value());
    EXPECT_TRUE(KeyChainBool("Absent", true, false).Value());
}

TEST_F(KeyStoreTest, SettingsKeepTheirTypes) {
    using namespace SettingsStoreExtension;
    SettingsStore::SetInt("Int", 2);
    SettingsStore::SetFloat("Float", 0.1f);
    SettingsStore::SetString("Text", "abc");
    SetLong("Long", INT64_MIN);
    SetBool("Bool", true);
    EXPECT_EQ(SettingsStore::GetInt("Int"), 2);
    EXPECT_EQ(SettingsStore::GetFloat("Float"), 0.1f);
    EXPECT_EQ(SettingsStore::GetInt("Text", 7), 7);
    EXPECT_EQ(GetLong("Long", 0), INT64_MIN);
    EXPECT_EQ(GetLong("Text", 7), 0);
    EXPECT_EQ(GetLong("Absent", 7), 7);
    EXPECT_TRUE(GetBool("Bool", false));
    EXPECT_TRUE(GetBool("Int", true)) << "2 is neither";
    SettingsStore::DeleteKey("Int");
    EXPECT_FALSE(SettingsStore::HasKey("Int"));
    SettingsStore::DeleteAll();
    EXPECT_FALSE(SettingsStore::HasKey("Text"));
}

TEST_F(KeyStoreTest, DatesAreFileTimes) {
    using namespace SettingsStoreExtension;
    const DateTime fallback{}, date{std::chrono::seconds(1'700'000'000)};
    SetDateTime("Date", date);
    EXPECT_EQ(SettingsStore::GetString("Date"), "133444736000000000");
    EXPECT_EQ(GetDateTime("Date", fallback), date);
    for (int64_t strange : {int64_t{0}, int64_t{-1}, int64_t{1}, INT64_MAX, INT64_MIN}) {
        SetLong("Date", strange);
        EXPECT_EQ(GetDateTime("Date", fallback), fallback) << strange;
    }
}

TEST_F(KeyStoreTest, ChangesAreReadWhileAnotherThreadWritesThem) {
    SettingsStore::SetInt("Kept", 3);
    const Replaced background(DeviceStores::AreWrittenInBackground, true);
    for (int i = 0; i < 10; ++i) {
        SettingsStore::SetInt("Int", i);
        KeyChain::SetString("Text", std::to_string(i));
        EXPECT_EQ(SettingsStore::GetInt("Int"), i);
        EXPECT_EQ(KeyChain::GetString("Text"), std::to_string(i));
        EXPECT_EQ(SettingsStore::GetInt("Kept"), 3);
    }
    SettingsStore::DeleteKey("Kept");
    EXPECT_FALSE(SettingsStore::HasKey("Kept"));
    DeviceStores::Finish();
    EXPECT_EQ(Content("data/settings.json"), "{\n  \"Int\": 9\n}");
    EXPECT_EQ(KeyChain::GetString("Text"), "9");
}

TEST_F(KeyStoreTest, ProcessesDontLoseEachOthersValues) {
    const auto write = [](const char* p_name) {
        for (int i = 0; i < 20; ++i) KeyChain::SetString(p_name + std::to_string(i), "x");
    };
    std::thread other(write, "a");  // locks a file of its own, as a process does
    write("b");
    other.join();
    for (int i = 0; i < 20; ++i) {
        EXPECT_TRUE(KeyChain::KeyExist("a" + std::to_string(i)));
        EXPECT_TRUE(KeyChain::KeyExist("b" + std::to_string(i)));
    }
}

TEST_F(KeyStoreTest, WindowsThatStartTogetherAgreeOnTheKey) {
    constexpr int WINDOWS = 8;
    const auto foldersOf = [&](int p_window) {
        DeviceFolders folders = *DeviceFolders::Current;
        folders.Data = m_folder / ("data" + std::to_string(p_window));
        return folders;
    };
    int start[2];
    ASSERT_EQ(pipe(start), 0);
    for (int i = 0; i < WINDOWS; ++i) {
        if (fork() != 0) continue;
        close(start[1]);
        char none = 0;
        EXPECT_EQ(read(start[0], &none, 1), 0) << "until all are there";
        const Replaced device(DeviceFolders::Current, foldersOf(i));
        KeyChain::SetString("Window", std::to_string(i));
        _exit(HasFailure());
    }
    close(start[1]);
    for (int status = 0; wait(&status) > 0;) EXPECT_EQ(status, 0);
    close(start[0]);
    for (int i = 0; i < WINDOWS; ++i) {
        const Replaced device(DeviceFolders::Current, foldersOf(i));
        EXPECT_EQ(KeyChain::GetString("Window"), std::to_string(i));
    }
}

}
}
