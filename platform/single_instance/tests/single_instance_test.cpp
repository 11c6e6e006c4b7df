#include "platform/single_instance/single_instance.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

TEST(SingleInstance, TheSecondKnocksAtTheFirst) {
    const QTemporaryDir folder;
    int knocks = 0;
    {
        SingleInstance first(folder.path());
        QObject::connect(&first, &SingleInstance::knocked, [&] { ++knocks; });
        EXPECT_TRUE(first.isFirst());
        SingleInstance second(folder.path());
        EXPECT_FALSE(second.isFirst());
        second.knock();
        EXPECT_TRUE(QTest::qWaitFor([&] { return knocks == 1; }));
    }
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
}
