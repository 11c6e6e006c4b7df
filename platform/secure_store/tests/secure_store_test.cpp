#include "platform/secure_store/secure_store.h"

#include "base/wait.h"

#include <gtest/gtest.h>

// tests/with-keyring runs this a second time, with a keyring.
TEST(SecureStore, SecretsOutliveTheProgramOnlyInAKeyring) {
    const bool keyring = qEnvironmentVariableIsSet("KEYRING");
    if (!keyring) qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own
    SecureStore store;
    EXPECT_EQ(async::wait(store.read("token")), std::nullopt);
    EXPECT_EQ(async::wait(store.write("token", "秘密")), keyring);
    EXPECT_EQ(async::wait(store.read("token")), "秘密");

    SecureStore next;
    EXPECT_EQ(async::wait(next.read("token")), keyring ? std::optional<QString>("秘密") : std::nullopt);
    EXPECT_EQ(async::wait(store.remove("token")), keyring);
    EXPECT_EQ(async::wait(store.read("token")), std::nullopt);
}
