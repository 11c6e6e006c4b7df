/*
 * Runs the panorama program against a simulated printer in another process, and judges it by the
 * images and counters which that printer leaves. startPrinter has to come first, because it puts
 * the address of the simulated bus into the environment. Faults go in as files through put, print
 * sends an order, and lookAfter brings the printer to rest before sheets and ribbon are counted.
 * One test compares the picture and its seams, the others what is claimed after a crash or a
 * fault.
 */
#include "dyesub_backend/job_parser.h"
#include "dyesub_backend/spool_builder.h"
#include "dyesub_backend/tests/tool_run.h"
#include "testing/wait.h"

#include <QCoreApplication>
#include <QDir>
#include <QPainter>
#include <QProcess>
#include <QRandomGenerator>

using namespace dyesub;

namespace {

// A whole printer, in a process and on a USB bus of its own. What it prints lies in its folder.
class PanoramaPrint : public ToolRun {
protected:
    // The end of its input is the sign for the printer to stop. Waiting for it keeps it from
    // writing into a folder that is being removed, and the variable goes so that a later test
    // doesn't look for a bus that is gone.
    ~PanoramaPrint() override {
        printer_.closeWriteChannel();
        printer_.waitForFinished();
        qunsetenv("UMOCKDEV_DIR");
    }

    static QString program(const char *name) { return QCoreApplication::applicationDirPath() + "/" + name; }

    void startPrinter(const QStringList &settings = {}) {
        printer_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        printer_.start(program("fake_ds620"), QStringList{"pace=0.01"} + settings + QStringList{tray_.path()});
        // Ends with a whole line, or when nothing more comes; the check of its beginning then
        // catches a printer that failed to start.
        while (!printer_.canReadLine() && printer_.waitForReadyRead()) {
        }
        const QByteArray bus = printer_.readLine().split(' ').first();
        ASSERT_TRUE(bus.startsWith("UMOCKDEV_DIR="));
        // Only what follows the equals sign is the value.
        qputenv("UMOCKDEV_DIR", bus.mid(bus.indexOf('=') + 1));
        // In milliseconds. The 100 of ToolRun are for a printer that answers from a list, and this
        // one takes its time to print.
        limits_.cut = Time(120'000);
    }
    // Returns when the printer has seen it.
    void put(const char *name, const QByteArray &text) {
        const QString path = tray_.filePath(name);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        // The printer removes the file once it has read it, so an order sent after this meets the
        // fault.
        ASSERT_TRUE(waitFor([&] { return !QFile::exists(path); }));
    }
    int count(const char *sheets) const { return int(tray_.entryList({sheets}).size()); }

    // Somebody looks after it until it rests. Returns what it says then.
    QJsonObject lookAfter() {
        QJsonObject now;
        // Asks again until the printer reports 65537, as it does at rest. A status from 1000 on is
        // a fault that doesn't go away by itself, so it is cleared between two questions. A run
        // that failed has no evidence and just leads to the next one.
        const bool rests = waitFor([&] {
            run({"status"});
            now = last_["evidence"].toObject();
            if (now["status"].toInt() >= 1000) put("clear", "x");
            return last_["state"] == "status" && now["deviceStatus"] == 65537;
        });
        EXPECT_TRUE(rests) << message();
        return now;
    }

    const QDir tray_{folder_.filePath(QString::fromStdString(serial))};
    QProcess printer_;
};

// Both images must be RGB888 and of the same size. Three bytes a pixel are compared, and the
// padding at the end of a line is left out.
int differenceOf(const QImage &one, const QImage &other) {
    int most = 0;
    for (int y = 0; y < one.height(); ++y) {
        const uchar *a = one.constScanLine(y), *b = other.constScanLine(y);
        for (int i = 0; i < one.width() * 3; ++i)
            most = std::max(most, std::abs(a[i] - b[i]));
    }
    return most;
}

// Rows are counted as they are printed: from the bottom.
double dyeIn(const QImage &paper, int row) {
    const uchar *line = paper.constScanLine(paper.height() - 1 - row);
    double dye = 0;
    for (int i = 0; i < paper.width() * 3; ++i)
        dye += 255 - line[i];
    return dye;
}

} // namespace

TEST_F(PanoramaPrint, LeavesOnePictureWithoutASeam) {
    QImage picture(4000, 1400, QImage::Format_RGB32);
    QLinearGradient colours(0, 0, picture.width(), picture.height());
    for (int i = 0; i <= 6; ++i)
        colours.setColorAt(i / 6., QColor::fromHsv(i * 60 % 360, 255, 200));
    QPainter(&picture).fillRect(picture.rect(), colours);
    picture.save(photo_);
    startPrinter({"asleep=1", "patience=60"});

    // Runs on over both sheets: panels 1 and 2 belong to the first, 3 to 5 to the second.
    int printed = 0;
    for (const int panels : {2, 3}) {
        ASSERT_EQ(print(std::to_string(panels).c_str()), "preparing sending printing completed ") << message();
        const QImage sheet =
            QImage(tray_.filePath(panels == 2 ? "sheet-1.png" : "sheet-2.png")).convertToFormat(QImage::Format_RGB888);
        ASSERT_EQ(sheet.size(), QSize(1920, panorama_rows(panels)));

        constexpr int edge = 18; // stays white
        const QImage canvas = read_panorama(photo_, panels).convertToFormat(QImage::Format_RGB888);
        // The same window is laid over both images. Each is moved by its own margin, as the sheet
        // has white columns beside the picture and the canvas may be larger than the paper.
        const QRect paper(0, edge, printable_width, sheet.height() - 2 * edge);
        const QPoint cutOff((canvas.width() - printable_width) / 2, (canvas.height() - sheet.height()) / 2);
        EXPECT_LE(differenceOf(sheet.copy(paper.translated((sheet.width() - printable_width) / 2, 0)),
                               canvas.copy(paper.translated(cutOff))),
                  2);

        for (int panel = 0; panel < panels; ++panel) {
            const QImage alone =
                QImage(tray_.filePath(QStringLiteral("panel-%1.png").arg(++printed))).convertToFormat(sheet.format());
            double before = 0;
            // The first panel has nothing below it to blend with and is skipped. For the others
            // the first 600 rows are looked at, in 30 steps.
            for (int row = edge; panel > 0 && row < edge + 600; row += 20) {
                // How much of the dye in one row of the paper came from this panel. Its row 0 lies
                // panel * panel_advance rows up the sheet.
                const double share = dyeIn(alone, row) / dyeIn(sheet, row + panel * panel_advance);
                // An even rise from 0 to 1 in 30 steps takes about 0.033 a step. A jump of more
                // than 0.05 would be a visible edge, and a step back of more than 0.005 a stripe.
                EXPECT_LT(share, before + 0.05) << "panel " << panel << " row " << row;
                EXPECT_GT(share, before - 0.005) << "panel " << panel << " row " << row;
                before = share;
            }
            // After the overlap the panel must print nearly everything alone.
            EXPECT_TRUE(panel == 0 || before > 0.95);
        }
    }
}

// The printer still waits for the rest of the panel, and takes the next question for a part of it.
TEST_F(PanoramaPrint, AnswersAgainAfterTheProgramDiedInTheMiddleOfAPanel) {
    startPrinter({"patience=0.3"});
    QStringList arguments;
    for (const std::string &argument : withQueue(order("2")))
        arguments << QString::fromStdString(argument);
    QProcess tool;
    tool.start(program("tintpress"), arguments);
    QByteArray said;
    // Also ends when the program does, so the text is checked once more before the kill.
    while (!said.contains("\"sending\"") && tool.waitForReadyRead())
        said += tool.readAllStandardOutput();
    ASSERT_TRUE(said.contains("\"sending\"")) << said.toStdString();
    tool.kill();
    tool.waitForFinished();

    // While the printer swallows the questions no answer comes. A short limit gives each one up
    // soon, and lookAfter asks again.
    limits_.transfer = Time(1'000);
    lookAfter();
    EXPECT_EQ(count("sheet-*.png"), 0);
}

// Whatever happens at whatever moment: nothing is said to be printed that isn't, and nothing comes twice.
// PANORAMAS=200 for a long walk.
TEST_F(PanoramaPrint, TellsTheTruthWhateverGoesWrong) {
    startPrinter({"patience=0.3", "remaining=2000"});
    limits_.transfer = Time(1'000);
    limits_.cut = Time(2'000);
    // A fixed seed gives the same places in each run, so the number of a round is enough to repeat
    // it.
    QRandomGenerator random(620);
    // Without the variable the value is 0 and four rounds are run, which reach the first four
    // faults. It takes eleven to meet each of them once.
    const int rounds = std::max(4, qEnvironmentVariableIntValue("PANORAMAS"));
    QJsonObject before = lookAfter();
    for (int round = 0; round < rounds; ++round) {
        // The upper end of bounded is left out, so this is 2 or 3 panels and a byte somewhere
        // along them.
        const int panels = random.bounded(2, 4), place = random.bounded(1, panels * 14'034'880);
        const QByteArray faults[] = {
            "byte " + QByteArray::number(place) + " unplug 300",
            "byte " + QByteArray::number(place) + " off 300",
            "byte " + QByteArray::number(place) + " error 1000",
            "panel " + QByteArray::number(random.bounded(1, panels + 1)) + " error 1300",
            "panel " + QByteArray::number(random.bounded(1, panels + 1)) + " off 300",
            "cut error 2300",
            "STATUS skip " + QByteArray::number(random.bounded(12)) + " silent",
            "STATUS skip " + QByteArray::number(random.bounded(12)) + " garbage",
            "COUNTER_P skip " + QByteArray::number(random.bounded(3)) + " short",
            "MQTY skip " + QByteArray::number(random.bounded(4)) + " huge",
            "STATUS times 20 bare",
        };
        const QByteArray fault = faults[size_t(round) % std::size(faults)];
        SCOPED_TRACE("round " + std::to_string(round) + ": " + fault.toStdString());
        put("faults", fault);
        // Taken before the order, since the tray keeps what earlier rounds have printed.
        const int whole = count("sheet-*.png"), torn = count("torn-*.png");
        print(std::to_string(panels).c_str());
        // Has to be kept here, because lookAfter runs the program again and overwrites last_.
        const QString state = last_["state"].toString();
        const QJsonObject now = lookAfter();

        const int sheets = count("sheet-*.png") - whole, pieces = count("torn-*.png") - torn;
        const int ribbon = before["mediaRemaining"].toInt() - now["mediaRemaining"].toInt();
        // One copy was ordered, so more than one sheet or piece would mean that something was sent
        // again.
        EXPECT_LE(sheets + pieces, 1);
        EXPECT_EQ(now["counterP"].toInt() - before["counterP"].toInt(), sheets);
        // Completed needs a whole sheet. Failed promises that nothing was used, neither paper nor
        // ribbon, so that the order may be repeated. Whatever lies between has to be called
        // uncertain.
        if (state == "completed")
            EXPECT_EQ(sheets, 1);
        else if (state == "failed")
            EXPECT_EQ(sheets + pieces + ribbon, 0);
        else
            EXPECT_EQ(state, "uncertain");
        before = now;
    }
}
