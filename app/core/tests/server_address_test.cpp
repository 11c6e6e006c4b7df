#include "core/server_address.h"

#include <gtest/gtest.h>

TEST(ServerAddress, KnowsTheMakerAndValidBases) {
    const struct {
        const char *address;
        bool maker, validBase;
    } cases[] = {
        {"https://192.0.2.10", true, true},
        {"https://192.0.2.10/", true, true},
        {"https://192.0.2.10/api", false, false},
        {"https://192.0.2.10?x=1", false, false},
        {"http://192.0.2.10", true, false},
        {"https://snapkiosk.example", true, true},
        {"http://snapkiosk.example", true, false},
        {"http://snapkiosk.example:8080", false, false},
        {"https://user@snapkiosk.example", false, false},
        {"http://[::1]:9000", false, true},
        {"http://localhost//", false, false},
        {"ftp://snapkiosk.example", false, false},
        {"", false, false},
    };
    for (const auto &[address, maker, validBase] : cases) {
        EXPECT_EQ(isMakerServerBase(address), maker) << address;
        EXPECT_EQ(isValidApiBase(address), validBase) << address;
    }
}
