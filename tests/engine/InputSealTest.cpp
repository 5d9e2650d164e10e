/*
 * Checks that client and server arrive at the same key for sealing inputs, and that a seal depends
 * on both the bytes and the key.
 */
#include "engine/InputSeal.h"

#include <gtest/gtest.h>

#include "engine/LoginProof.h"

namespace Drovix::Engine {
namespace {

TEST(InputSeal, OnlyTheClientAndItsServerKnowTheKey) {
    constexpr uint64_t QUESTION = 7;
    const ServerSeal server, hostile;
    const std::string ann = "Ann's secret";
    // The server combines its own secret part with the client's public key; the client does it the
    // other way round below. Both must agree, and only for the same question.
    const auto key = server.KeyOf(PublicKeyOf(ann), QUESTION);
    ASSERT_TRUE(key);
    EXPECT_EQ(SealKeyFor(ann, server.PublicKey(), QUESTION), key);
    EXPECT_NE(SealKeyFor(ann, server.PublicKey(), QUESTION + 1), key);
    EXPECT_NE(SealKeyFor("Bob's secret", server.PublicKey(), QUESTION), key);
    EXPECT_NE(hostile.KeyOf(PublicKeyOf(ann), QUESTION), key);
    for (const char* nonsense : {"", "12", "zz"}) {
        EXPECT_FALSE(SealKeyFor(ann, nonsense, QUESTION));
        EXPECT_FALSE(server.KeyOf(nonsense, QUESTION));
    }
    EXPECT_FALSE(SealKeyFor(ann, std::string(64, '0'), QUESTION)) << "with it, everybody would know the key";
}

TEST(InputSeal, ChangesWithEachByte) {
    const SealKey key = {1}, other = {2};
    const std::vector<uint8_t> bytes = {1, 2, 3}, changed = {1, 2, 4};
    // The same input must give the same seal again, or the receiver couldn't check it by computing
    // it anew.
    EXPECT_EQ(SealOf(bytes, key), SealOf(bytes, key));
    EXPECT_NE(SealOf(bytes, key), SealOf(changed, key));
    EXPECT_NE(SealOf(bytes, key), SealOf(bytes, other));
}

}
}
