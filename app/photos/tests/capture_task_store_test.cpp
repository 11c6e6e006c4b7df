/*
 * Tests the store of capture tasks: which changes of status it accepts, how many tasks it keeps,
 * and what it recovers after a restart or from damaged files. The fixture has one store in a
 * temporary folder, and restart() replaces it by a new one that must find everything on disk.
 */
#include "photos/capture_task_store.h"

#include "base/json.h"
#include "base/wait.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

using Status = CaptureTaskStatus;

struct CaptureTaskStoreTest : testing::Test {
    // Declared first and so destroyed last: the store still writes into the folder when it goes.
    QTemporaryDir folder;
    QString path = folder.filePath("capture_tasks.json");
    std::unique_ptr<CaptureTaskStore> store = std::make_unique<CaptureTaskStore>(folder.path());

    void restart() {
        // Without this the new store would be made before the old one is destroyed, and the old
        // one would write its file too late.
        store.reset(); // writes its file, as at the end of the program
        store = std::make_unique<CaptureTaskStore>(folder.path());
    }
    QString add(const QString &shot) { return async::wait(store->registerTask(std::nullopt, "evt-1", shot)).taskId; }
    // Asks for exactly this change and tells whether it was accepted. advance() may also reach a
    // status that go() refuses from the same point, as the first test shows.
    bool go(const QString &task, Status target, CaptureTaskStep step = {}) {
        return async::wait(store->transitionTask(task, target, step));
    }
    bool advance(const QString &task, Status target, CaptureTaskStep step = {}) {
        return async::wait(store->advanceTask(task, target, step));
    }
};

} // namespace

TEST_F(CaptureTaskStoreTest, FollowsAShotOverARestart) {
    const QString task = add("1");
    // Registering the same shot of an event again gives the task it already has.
    EXPECT_EQ(add("1"), task);
    EXPECT_FALSE(go(task, Status::DownloadVerified)); // not before it was captured
    EXPECT_TRUE(advance(task, Status::DownloadVerified, {.filePath = "/a.jpg", .fileLength = 12}));
    EXPECT_FALSE(go(task, Status::UploadPending));
    EXPECT_TRUE(advance(task, Status::BeautyProcessed));
    EXPECT_TRUE(go(task, Status::UploadPending));
    EXPECT_TRUE(go(task, Status::UploadPending)); // says nothing new
    EXPECT_TRUE(advance(task, Status::Composed));
    EXPECT_TRUE(go(task, Status::PrintSubmitted));
    EXPECT_FALSE(advance(task, Status::Captured));
    EXPECT_TRUE(go(task, Status::PrintFailed, {.error = "没有纸"}));
    EXPECT_TRUE(go(task, Status::PrintSubmitted, {.isRetry = true}));
    EXPECT_TRUE(go(task, Status::PrintCompleted));
    EXPECT_FALSE(go(task, Status::PrintSubmitted)); // never twice

    const CaptureTask before = *store->find(task);
    // Eight calls changed the status, so nine entries leave no room for the four refused ones and
    // the repeated one.
    EXPECT_EQ(before.history.size(), 9);
    EXPECT_EQ(before.states[Status::DownloadVerified].filePath, "/a.jpg");
    EXPECT_EQ(before.states[Status::PrintSubmitted].retries, 1);
    restart();
    async::wait(store->ensureLoaded());
    EXPECT_EQ(*store->find(task), before);
    EXPECT_TRUE(store->isProcessedForUpload(task));
}

TEST_F(CaptureTaskStoreTest, KeepsTheNewest500) {
    for (int i = 0; i < 502; ++i)
        add(QString::number(i));
    // Of the tasks 0 to 501 the first two must go. This looks at both sides of the border, 1 and
    // 2, and at the newest; it is checked in memory and again after the restart.
    const auto isRight = [&] { return !store->find("evt-1:1") && store->find("evt-1:2") && store->find("evt-1:501"); };
    EXPECT_TRUE(isRight());
    restart();
    async::wait(store->ensureLoaded());
    EXPECT_TRUE(isRight());
    EXPECT_EQ(store->tasksOfEvent("evt-1").size(), 500);
}

TEST_F(CaptureTaskStoreTest, TakesWhatADamagedFileAndItsBackupStillTell) {
    add("1");
    add("2");
    restart(); // writes the file
    async::wait(store->ensureLoaded());
    restart(); // and its backup
    QJsonObject content = *json::parseObject(readFile(path));
    // One good record stays, and the other is replaced by one whose id is a number. That task can
    // then come only from the backup.
    content["records"] = QJsonArray{content["records"][0], QJsonObject{{"taskId", 7}}};
    replaceFile(path, json::compact(content));
    async::wait(store->ensureLoaded());
    EXPECT_TRUE(store->find("evt-1:1"));
    EXPECT_TRUE(store->find("evt-1:2"));
    // The damaged file is set aside once and not simply overwritten.
    EXPECT_EQ(QDir(folder.path()).entryList({"capture_tasks.json.damaged-*"}).size(), 1);
}

TEST_F(CaptureTaskStoreTest, BringsBackWhatOnlyTheRecoveryFileHas) {
    // A folder with the ledger's name makes opening it fail, and the task has to go to the
    // recovery file.
    QDir(folder.path()).mkdir("capture_tasks.json.log"); // so that the ledger can't be opened
    const QString task = add("1");
    EXPECT_TRUE(QFile::exists(path + ".recovery"));
    QDir(folder.path()).rmdir("capture_tasks.json.log");
    restart();
    async::wait(store->ensureLoaded());
    EXPECT_TRUE(store->find(task));
    EXPECT_FALSE(QFile::exists(path + ".recovery"));
    // The recovery file is gone by now, so this second restart shows that the task has reached the
    // regular files.
    restart();
    async::wait(store->ensureLoaded());
    EXPECT_TRUE(store->find(task));
}
