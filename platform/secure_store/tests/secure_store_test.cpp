#include "platform/secure_store/secure_store.h"

#include "base/wait.h"
#include "testing/keyring.h"

#include <gtest/gtest.h>

// testing/with-keyring runs this a second time, with a keyring.
TEST(SecureStore, SecretsOutliveTheProgramOnlyInAKeyring) {
    const bool keyring = qEnvironmentVariableIsSet("KEYRING");
    if (!keyring) qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own
    const Secret secret("秘密");
    const auto none = keyring ? std::optional(Secret()) : std::nullopt; // without one, nobody can tell
    SecureStore store;
    EXPECT_EQ(async::wait(store.read("token")), none);
    EXPECT_EQ(async::wait(store.write("token", secret)), keyring);
    EXPECT_EQ(async::wait(store.read("token")), secret);

    SecureStore next;
    EXPECT_EQ(async::wait(next.read("token")), keyring ? std::optional(secret) : std::nullopt);
    EXPECT_EQ(async::wait(store.remove("token")), keyring);
    EXPECT_EQ(async::wait(store.read("token")), none);
}

// A locked keyring counts as none and is not woken: its dialog would stand before guests.
TEST(SecureStore, LeavesALockedKeyringAlone) {
    if (!qEnvironmentVariableIsSet("KEYRING")) GTEST_SKIP() << "testing/with-keyring runs it";
    const Secret secret("秘密");
    SecureStore store;
    ASSERT_TRUE(async::wait(store.write("token", secret)));
    ASSERT_TRUE(keyring::close());
    EXPECT_EQ(async::wait(store.read("token")), std::nullopt);
    EXPECT_FALSE(async::wait(store.write("new token", secret)));
    EXPECT_EQ(async::wait(store.read("new token")), secret);
}
