#include "core/server_address.h"

#include <gtest/gtest.h>

TEST(ServerAddress, KnowsTheMakerAndValidBases) {
    const struct {
        const char *address;
        bool maker, validBase, backend;
    } cases[] = {
        {"https://192.0.2.10", true, true, true},
        {"https://192.0.2.10/", true, true, true},
        {"https://192.0.2.10/api", false, false, false},
        {"https://192.0.2.10?x=1", false, false, false},
        {"http://192.0.2.10", true, false, true},
        {"https://snapkiosk.example", true, true, true},
        {"http://snapkiosk.example", true, false, true},
        {"http://snapkiosk.example:8080", false, false, true},
        {"https://user@snapkiosk.example", false, false, false},
        {"http://[::1]:9000", false, true, true},
        {"http://localhost//", false, false, false},
        {"ftp://snapkiosk.example", false, false, false},
        {"", false, false, false},
    };
    for (const auto &[address, maker, validBase, backend] : cases) {
        EXPECT_EQ(isMakerServerBase(address), maker) << address;
        EXPECT_EQ(isValidApiBase(address), validBase) << address;
        if (backend)
            EXPECT_EQ(checkBackendAddress(address), QUrl(address));
        else
            EXPECT_THROW(checkBackendAddress(address), std::invalid_argument) << address;
    }
}
