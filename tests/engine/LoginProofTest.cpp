/*
 * Checks that a signed proof yields its question and public key again, and that no altered or
 * shortened text is accepted.
 */
#include "engine/LoginProof.h"

#include <gtest/gtest.h>

namespace Drovix::Engine {
namespace {

TEST(LoginProof, HoldsForOneQuestionAndOneSecret) {
    constexpr uint64_t QUESTION = UINT64_MAX;
    const std::string proof = LoginProof::Sign(QUESTION, "Ann's secret");
    EXPECT_LE(proof.size(), 215u);
    ASSERT_TRUE(LoginProof::Read(proof));
    EXPECT_EQ(LoginProof::Read(proof)->Question, QUESTION);
    EXPECT_EQ(LoginProof::Read(proof)->PublicKey, PublicKeyOf("Ann's secret"));
    EXPECT_NE(PublicKeyOf("Bob's secret"), PublicKeyOf("Ann's secret"));
    for (size_t i = 0; i < proof.size(); ++i) {
        std::string changed = proof;
        // Picks a character that differs from the present one, so each round really changes the
        // proof.
        changed[i] = changed[i] == '1' ? '2' : '1';
        EXPECT_FALSE(LoginProof::Read(changed)) << i;
        // Tries each shorter beginning, from no characters up to all but the last.
        EXPECT_FALSE(LoginProof::Read(std::string_view(proof).substr(0, i))) << i;
    }
}

}
}
