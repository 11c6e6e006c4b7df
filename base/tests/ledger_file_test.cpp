/*
 * Exercises LedgerFile with a map from text keys to whole numbers, kept as one JSON object. The
 * helper next() reads a number and records its successor in a single change, so a lost, repeated
 * or half-written change shows up as a wrong number. The tests put that under strain with parallel
 * writers, killed processes, a damaged file, a full disk, an absent folder and changes made during
 * a fold. They reopen the path with a new LedgerFile where they need to see what the files hold
 * and not what one object remembers.
 */
#include "base/ledger_file.h"

#include "base/json.h"
#include "testing/full_disk.h"

#include <QDir>
#include <QMap>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <set>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using Numbers = QMap<QString, qint64>;

// Bytes that are no JSON object give an empty optional, which is not the same as an empty map. A
// change carries the new value itself and not a step, so applying the same change twice leaves the
// same number.
LedgerFile<Numbers>::Form form() {
    return {.read = [](const QByteArray &bytes) -> std::optional<Numbers> {
                const auto object = json::parseObject(bytes);
                if (!object) return {};
                Numbers numbers;
                for (const QString &key : object->keys())
                    numbers[key] = json::integer(*object, key);
                return numbers;
            },
            .write =
                [](const Numbers &numbers) {
                    QJsonObject object;
                    for (auto entry = numbers.begin(); entry != numbers.end(); ++entry)
                        object[entry.key()] = entry.value();
                    return json::compact(object);
                },
            .apply =
                [](Numbers &numbers, const QJsonObject &change) {
                    numbers[json::text(change, u"key")] = json::integer(change, u"value");
                }};
}

// The number is worked out inside the callback, from the state that change() passes in. A key that
// is absent counts as 0, so its first number is 1.
qint64 next(LedgerFile<Numbers> &ledger, const QString &key) {
    return ledger.change([&](const Numbers &numbers) {
        return QJsonObject{{"key", key}, {"value", numbers[key] + 1}};
    })[key];
}

struct LedgerFileTest : testing::Test {
    QTemporaryDir folder;
    QString path = folder.filePath("sequence.json");
};

} // namespace

TEST_F(LedgerFileTest, SeveralWritersNeverGetTheSameNumber) {
    std::vector<std::thread> writers;
    std::vector<qint64> numbers[4];
    // Each thread fills a vector of its own, so the numbers need no lock before the threads are
    // joined.
    for (auto &mine : numbers)
        writers.emplace_back([&] {
            LedgerFile<Numbers> ledger(path, form()); // as another process would
            for (int i = 0; i < 50; ++i) {
                mine.push_back(next(ledger, "D"));
                // Folds after the 20th and the 40th number of each writer, while the others go on
                // writing.
                if (i % 20 == 19) ledger.fold();
            }
        });
    for (std::thread &writer : writers)
        writer.join();
    std::set<qint64> all;
    for (const auto &mine : numbers)
        all.insert(mine.begin(), mine.end());
    // Four writers take 50 numbers each. With 200 different ones and 200 as the highest, counting
    // from 1, there is neither a repetition nor a gap.
    EXPECT_EQ(all.size(), 200u);
    EXPECT_EQ(*all.rbegin(), 200);
}

// The child reports a number through the pipe only after next() has returned it, so whatever the
// parent reads there is a confirmed change. The path stays the same for all 20 rounds, and each
// child goes on from what the killed one left.
TEST_F(LedgerFileTest, KeepsEveryConfirmedChangeOverAKill) {
    std::srand(7);
    for (int round = 0; round < 20; ++round) {
        int pipe[2];
        ASSERT_EQ(::pipe(pipe), 0);
        const pid_t child = ::fork();
        if (child == 0) {
            LedgerFile<Numbers> ledger(path, form());
            for (;;) {
                const qint64 number = next(ledger, "D");
                if (::write(pipe[1], &number, sizeof number) < 0) ::_exit(1);
                if (number % 7 == 0) ledger.fold();
                if (number % 7 != 3) continue;
                // The fold in separate steps gives the kill a chance to fall between them.
                const auto folding = ledger.startFolding();
                folding.write();
                ledger.finishFolding(folding);
            }
        }
        ::close(pipe[1]);
        qint64 confirmed = 0;
        // Reads between 1 and 30 numbers, so the kill strikes at a different point from round to
        // round.
        for (int i = std::rand() % 30; i >= 0; --i)
            ASSERT_EQ(::read(pipe[0], &confirmed, sizeof confirmed), ssize_t(sizeof confirmed));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);
        // Takes in what was confirmed before the kill took effect. The loop ends because the
        // parent has closed its own writing end; otherwise this read would wait forever.
        while (::read(pipe[0], &confirmed, sizeof confirmed) > 0) {
        }
        ::close(pipe[0]);
        LedgerFile<Numbers> ledger(path, form());
        // The stored number may be higher than the confirmed one, as the child can die between the
        // change and its report.
        ASSERT_GE(ledger.read()["D"], confirmed);
    }
}

TEST_F(LedgerFileTest, SetsADamagedFileAsideAndAppliesTheLogToWhatIsKnown) {
    replaceFile(path, "{\"D\": 4");
    LedgerFile<Numbers>::Form known = form();
    known.rebuild = [](const QString &aside) { return Numbers{{"D", aside.contains("damaged") ? 40 : 0}}; };
    LedgerFile<Numbers> ledger(path, known);
    {
        // The change that fails on the full disk must not count: the next one gives 41, straight
        // after the rebuilt 40.
        const FullDisk disk;
        EXPECT_THROW(next(ledger, "D"), std::runtime_error);
    }
    EXPECT_EQ(next(ledger, "D"), 41);
    EXPECT_EQ(next(ledger, "P"), 1);
    EXPECT_EQ((LedgerFile<Numbers>(path, form()).read()), (Numbers{{"D", 41}, {"P", 1}}));
}

TEST_F(LedgerFileTest, KeepsEverythingWhenThePowerFailsWhileADamagedFileIsRebuilt) {
    LedgerFile<Numbers>::Form fromBackup = form();
    // An empty name yields an empty map. The last number therefore comes back only if the ledger
    // still passes on the name of the damaged file after the interrupted rebuild.
    fromBackup.rebuild = [this, read = form().read](const QString &aside) {
        return aside.isEmpty() ? Numbers() : read(readFile(path + ".bak")).value_or(Numbers());
    };
    LedgerFile<Numbers>::Form cutOff = fromBackup;
    cutOff.rebuild = [](const QString &) -> Numbers { ::_exit(0); };
    qint64 last = 0;
    for (int time = 0; time < 3; ++time) {
        {
            LedgerFile<Numbers> ledger(path, fromBackup);
            last = next(ledger, "D");
            ledger.fold();
            // This change comes after the fold, so the rebuilt state has to include it as well.
            // The rounds end at 2, 4 and 6.
            EXPECT_EQ(next(ledger, "D"), ++last);
        }
        replaceFile(path, "{\"D\": 4");
        if (const pid_t child = ::fork(); child == 0) {
            LedgerFile<Numbers>(path, cutOff).read();
            ::_exit(1);
        } else {
            ::waitpid(child, nullptr, 0);
        }
        // The damaged file is already out of the way and nothing has replaced it: the state in
        // which the next ledger has to find its way.
        ASSERT_FALSE(QFile::exists(path));
        EXPECT_EQ(LedgerFile<Numbers>(path, fromBackup).read()["D"], last);
    }
}

TEST_F(LedgerFileTest, FailsWithoutAFolderAndGoesOnWhenItIsBack) {
    LedgerFile<Numbers> ledger(folder.filePath("disk/sequence.json"), form());
    EXPECT_THROW(next(ledger, "D"), std::runtime_error);
    QDir(folder.path()).mkdir("disk");
    EXPECT_EQ(next(ledger, "D"), 1);
}

TEST_F(LedgerFileTest, KeepsWhatChangesWhileItIsFolded) {
    LedgerFile<Numbers> ledger(path, form());
    next(ledger, "D");
    const auto folding = ledger.startFolding();
    // Made after the folding began, so it has to survive both the writing and the finishing.
    EXPECT_EQ(next(ledger, "D"), 2);
    folding.write();
    EXPECT_EQ(LedgerFile<Numbers>(path, form()).read()["D"], 2);
    ledger.finishFolding(folding);
    EXPECT_EQ(LedgerFile<Numbers>(path, form()).read()["D"], 2);

    const auto again = ledger.startFolding();
    again.write();
    ledger.finishFolding(again);
    // Nothing changed during this second folding, so no entry has to stay in the log.
    EXPECT_EQ(QFileInfo(path + ".log").size(), 0);
    EXPECT_EQ(LedgerFile<Numbers>(path, form()).read()["D"], 2);
    EXPECT_EQ(next(ledger, "D"), 3);
}
