/*
 * Checks the rules for panoramas without any printer. Tables of cases go through checkPanorama and
 * jobStateOf, which decide what may be ordered and how sent panels turn into finished copies and
 * doubtful sheets. The Tintpress tests build a small installation in a temporary folder and spoil
 * one part after another, so each step there starts from the files that the last one left.
 */
#include "base/files.h"
#include "base/json.h"
#include "printing/panorama/panorama_status.h"
#include "printing/panorama/tintpress.h"
#include "testing/wait.h"

#include <QCryptographicHash>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

std::string refusal(const std::function<void()> &work) {
    // An empty text means that nothing was refused, which lets accepted and refused cases share
    // one table. Only a Problem is caught.
    try {
        work();
        return "";
    } catch (const Problem &problem) {
        return problem.text().toStdString();
    }
}

} // namespace

TEST(Panorama, PrintsOnlyOnADs620AndOnItsOwnPaper) {
    const char *const own = "全景尺寸必须绑定 DS620 专用全景打印模式", *const length = "全景模式与成品尺寸不一致",
                      *const printer = "连续全景打印仅支持 DNP DS620 USB 打印机";
    // DS620 counts in the queue or in the printer's name, also as "DS 620(A)", but not inside a
    // longer word such as DS6200 or XDS620. The last case has the right model and still fails for
    // its virtual queue.
    const struct {
        const char *printerId, *name, *mode, *paper, *problem;
    } cases[] = {
        {"mac_cups:dp-ds620", "", "ds620_panorama_2", "6x14", ""},
        {"mac_cups:booth", "DS 620(A)", "ds620_panorama_3", "6x20", ""},
        {"mac_cups:DNP_DS620", "", "standard", "6x8", ""},
        {"mac_cups:DS620", "", "standard", "6x14", own},
        {"mac_cups:DS620", "", "ds620_panorama_4", "6x26", own},
        {"mac_cups:DS620", "", "ds620_panorama_2", "6x20", length},
        {"mac_cups:DS6200", "XDS620", "ds620_panorama_3", "6x20", printer},
        {"virtual:DS620", "", "ds620_panorama_3", "6x20", printer},
    };
    for (const auto &[id, name, mode, paper, problem] : cases) {
        const PrinterProfile profile{.printerId = id, .printerName = name, .paperSize = paper, .printMode = mode};
        EXPECT_EQ(refusal([&] { checkPanorama(profile); }), problem) << id << " " << mode;
    }
}

// What the record says: confirmed copies, and sheets that may lie half printed.
TEST(Panorama, CountsWhatIsInDoubt) {
    using Status = PanoramaStatus;
    // Doubtful are the sent panels that belong to no finished copy: 5 sent, with one copy of 3
    // finished, leave 2. An uncertain job has at least 1, even where 3 sent and 3 finished would
    // leave 0. Completed with one copy of two is still an error.
    const struct {
        Status status;
        int panels, copies;
        PrintJobStatus job;
        int confirmed, uncertain;
    } cases[] = {
        {{.state = Status::Printing, .submittedPanels = 2}, 3, 1, PrintJobStatus::Printing, 0, 2},
        {{.state = Status::Completed, .completedCopies = 1, .submittedPanels = 3}, 3, 1, PrintJobStatus::Done, 1, 0},
        {{.state = Status::Completed, .completedCopies = 1, .submittedPanels = 4}, 2, 2, PrintJobStatus::Error, 1, 2},
        {{.state = Status::Failed, .completedCopies = 1, .submittedPanels = 5}, 3, 2, PrintJobStatus::Error, 1, 2},
        {{.state = Status::Uncertain, .completedCopies = 1, .submittedPanels = 3}, 3, 2, PrintJobStatus::Error, 1, 1},
        {{.state = Status::Cancelled}, 2, 1, PrintJobStatus::Cancelled, 0, 0},
    };
    for (const auto &[status, panels, copies, job, confirmed, uncertain] : cases) {
        const DriverJobState state = jobStateOf(status, panels, copies);
        EXPECT_EQ(state.status, job) << status.state;
        EXPECT_EQ(state.completedCopies, confirmed) << status.state;
        EXPECT_EQ(state.uncertainUnits, uncertain) << status.state;
    }
}

// A changed program or table would print something else.
TEST(Tintpress, RunsOnlyAsItWasBuilt) {
    const QTemporaryDir folder;
    const Tintpress tintpress{folder.filePath("tintpress"), folder.filePath("data"), {}};
    const auto verify = [&] { return refusal([&] { tintpress.verify(); }); };
    ASSERT_TRUE(QDir().mkpath(tintpress.data));
    const auto hash = [](const QByteArray &text) {
        return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Sha256).toHex());
    };
    QJsonObject files;
    for (const char *name : {"table.csv", "more", "README"}) {
        replaceFile(tintpress.data + "/" + name, "as built");
        // The size is that of "as built", 8 bytes.
        files[name] = QJsonObject{{"size", 8}, {"sha256", hash("as built")}};
    }
    QJsonObject manifest{
        {"architecture", "universal"}, {"model", "DS620"}, {"files", files}, {"workerSha256", hash("program")}};
    const auto write = [&] { replaceFile(tintpress.data + "/manifest.json", json::compact(manifest)); };

    EXPECT_EQ(verify(), "缺少 DS620 全景工作进程，请重新安装包含全景组件的版本");
    replaceFile(tintpress.program, "program");
    EXPECT_EQ(verify(), "缺少 DNP 全景 SDK 数据");
    write();
    EXPECT_EQ(verify(), "");
    // The length is still 8, so only the hash can tell.
    replaceFile(tintpress.data + "/table.csv", "as BUILT");
    EXPECT_EQ(verify(), "DNP SDK 文件校验失败：table.csv");
    replaceFile(tintpress.data + "/table.csv", "as built!");
    EXPECT_EQ(verify(), "DNP SDK 文件缺失或大小改变：table.csv");
    // The table still has its wrong size, but the message is about the program, which is therefore
    // checked first.
    replaceFile(tintpress.program, "another");
    EXPECT_EQ(verify(), "Mac 全景打印组件校验失败");
    replaceFile(tintpress.program, "program");
    // The manifest holds a copy of this object, so the change counts only once it is put back and
    // written. The table is still too long, and the bad path has to be reported before it.
    files["..\\secret"] = QJsonObject{{"size", 0}};
    manifest["files"] = files;
    write();
    EXPECT_EQ(verify(), "DNP SDK 文件清单路径无效");
}

// Its printer would be taken until the booth starts again.
TEST(Tintpress, SaysWhenItCannotStart) {
    TintpressRun run({"/not/there", "", {}}, {});
    bool hasEnded = false;
    // Connected before the start, since a program that isn't there may be reported during start()
    // itself.
    QObject::connect(&run, &TintpressRun::ended, [&] { hasEnded = true; });
    run.start();
    EXPECT_TRUE(waitFor([&] { return hasEnded; }));
}
