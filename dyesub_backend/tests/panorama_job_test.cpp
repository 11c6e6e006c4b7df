/*
 * Builds whole panorama jobs from generated pictures, splits them into panels and checks the
 * result in memory, without a printer. A picture goes through read_panorama to the size of the
 * paper, through make_spool into one job, and through split_panorama into panels whose dye is
 * added up again and compared with the picture. The other tests damage a job or a seam table in
 * one place and expect the matching refusal.
 */
#include "dyesub_backend/job_parser.h"
#include "dyesub_backend/spool_builder.h"
#include "testing/full_disk.h"

#include <QPainter>
#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>

using namespace dyesub;

namespace {

class PanoramaJob : public testing::Test {
protected:
    QString file(const char *name) const { return folder_.filePath(name); }

    // As it will lie on the paper.
    QImage saved(const QImage &picture, const char *name, int panels) {
        // Without a format Qt goes by the suffix of the name, so the name decides which reader is
        // tested.
        EXPECT_TRUE(picture.save(file(name), nullptr, 100));
        const QImage read = read_panorama(file(name), panels);
        // read_panorama may return more than the printable area. What is over is cut off in equal
        // halves, which leaves the middle.
        const QSize paper(printable_width, panorama_rows(panels)), over = read.size() - paper;
        return read.copy({{over.width() / 2, over.height() / 2}, paper});
    }

    QTemporaryDir folder_;
};

// Soft colours everywhere, so that a row in the wrong place shows.
QImage landscape(int width, int height) {
    QImage picture(width, height, QImage::Format_RGB32);
    QLinearGradient colours(0, 0, width, height);
    // Seven stops, 60 degrees of hue apart; the last one wraps from 360 to 0 and is red again.
    for (int i = 0; i <= 6; ++i)
        colours.setColorAt(i / 6., QColor::fromHsv(i * 60 % 360, 255, 255));
    // The painter is a temporary, so it has finished with the picture before that is returned.
    QPainter(&picture).fillRect(picture.rect(), colours);
    return picture;
}

// The views point into the job and hold no bytes, so the job has to outlive them. They come in the
// order of the commands: yellow, magenta, cyan.
std::vector<ByteView> planes_of(ByteView job) {
    std::vector<ByteView> planes;
    while (!job.empty())
        if (const Command command = take_command(job); command.name.ends_with("PLANE"))
            planes.push_back(command.content.subspan(plane_header_size));
    return planes;
}

// Turns the exception into text, so that a check can name the very reason and not just that there
// was one.
std::string refusal(const Bytes &job) {
    try {
        split_panorama(job, SeamTable(DNP_DATA));
        return "none";
    } catch (const std::runtime_error &problem) {
        return problem.what();
    }
}

} // namespace

// What the paper gets from all panels is the picture, and nobody sees where one of them begins.
TEST_F(PanoramaJob, PanelsAddUpToTheWholePicture) {
    for (const int panels : {2, 3}) {
        const QImage sheet = saved(landscape(3000, 900), "landscape.bmp", panels);
        const Bytes job = make_spool(sheet, panels, file("spool"));
        // The job is in memory by now, and its spool file must not stay behind.
        EXPECT_FALSE(QFile::exists(file("spool")));
        const std::vector<Panel> parts = split_panorama(job, SeamTable(DNP_DATA));
        ASSERT_EQ(int(parts.size()), panels);

        std::vector<std::vector<ByteView>> planes;
        for (const Panel &part : parts) {
            EXPECT_TRUE(is_sound(part));
            planes.push_back(planes_of(part.data));
            // Row 18 is the first one below which nothing is compared. 255 means no dye: a
            // following panel has to be blank there, while the first one already prints.
            const ByteView first_row = planes.back()[0].subspan(18 * native_width, native_width);
            EXPECT_EQ(std::ranges::count(first_row, 255) == native_width, part.number > 0) << "fades in from white";
        }
        const int rows = panorama_rows(panels);
        // Adds up the dye of the panels that cover a row. Panel n begins n * panel_advance rows
        // up, so in an overlap two panels contribute, and their shares must make up the full
        // amount.
        const auto dye_at = [&](size_t dye, int x, int row) { // rows count from the bottom
            int sum = 0;
            for (const Panel &part : parts)
                if (const int own = row - part.number * panel_advance; own >= 0 && own < panel_rows)
                    sum += 255 - planes[size_t(part.number)][dye][size_t(own * native_width + x)];
            return sum;
        };
        int worst = 0;
        for (int row = 18; row < rows - 18; ++row) {
            for (int x = 0; x < printable_width; x += 19) {
                // The picture counts its rows from the top and the planes from the bottom, hence
                // the mirrored row.
                const QRgb pixel = sheet.pixel(x, rows - 1 - row);
                // Yellow takes away blue light, magenta green and cyan red, so this order matches
                // that of the planes.
                const int light[] = {qBlue(pixel), qGreen(pixel), qRed(pixel)};
                for (size_t dye = 0; dye < 3; ++dye)
                    worst = std::max(worst, std::abs(255 - light[dye] - dye_at(dye, 38 + x, row)));
            }
        }
        // Sharing the dye out between two panels may cost one level by rounding, and no more.
        EXPECT_LE(worst, 1);
        EXPECT_EQ(dye_at(0, 37, 2000), 0) << "white beside the picture";
    }
}

TEST_F(PanoramaJob, FillsThePaperWithPicturesOfAnyShape) {
    const QImage wide = landscape(2000, 600), tall = wide.transformed(QTransform().rotate(90));
    // The height of 600 fills the width of the paper. The length then overhangs, and half of the
    // overhang is about 310 of the picture's own columns, which is where the top row of the paper
    // starts.
    const QImage sheet = saved(wide, "wide.jpg", 2);
    // Takes the worst channel, so that an error in one colour isn't hidden by the other two.
    const auto differ = [](QRgb a, QRgb b) {
        return std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)), std::abs(qBlue(a) - qBlue(b))});
    };
    // The left end of a wide picture comes to the top, and as much is cut off on both sides.
    EXPECT_LE(differ(sheet.pixel(1843, 0), wide.pixel(310, 0)), 12);
    // The same picture, already upright, must give the same paper as the one that had to be
    // turned.
    const QImage other = saved(tall, "tall.bmp", 2);
    for (const QPoint place : {QPoint(10, 10), {900, 2000}, {1800, 4200}})
        EXPECT_LE(differ(sheet.pixel(place), other.pixel(place)), 12);

    QImage clear(100, 300, QImage::Format_ARGB32);
    // Qt::transparent is black with no opacity; without a white ground it would print as solid
    // black.
    clear.fill(Qt::transparent);
    EXPECT_EQ(saved(clear, "clear.png", 3).pixel(900, 3000), qRgb(255, 255, 255));
    // Larger than the paper: shrunk while it is read, from a JPEG as from any other file.
    const QImage large = landscape(500, 150).scaled(5000, 1500);
    const QImage jpeg = saved(large, "large.jpg", 2), bmp = saved(large, "large.bmp", 2);
    EXPECT_LE(differ(jpeg.pixel(1000, 2100), bmp.pixel(1000, 2100)), 6);

    EXPECT_THROW(saved(QImage(40'001, 10, QImage::Format_Grayscale8), "long.png", 2), std::runtime_error);
    // The temporary stream is closed at the end of the statement, so the text is on the disk
    // before it is read. Its first three bytes are those of a JPEG, and the failure comes only
    // later.
    std::ofstream(file("text.jpg").toStdString()) << "\xFF\xD8\xFF no photo";
    EXPECT_THROW(read_panorama(file("text.jpg"), 2), std::runtime_error);
    const FullDisk disk;
    EXPECT_THROW(make_spool(sheet, 2, file("spool")), std::runtime_error);
}

TEST_F(PanoramaJob, RefusesADamagedOne) {
    QImage sheet(printable_width, panorama_rows(2), QImage::Format_RGB32);
    sheet.fill(Qt::gray);
    const Bytes job = make_spool(sheet, 2, file("spool"));
    EXPECT_EQ(job.size(), 24'402'872u);
    const auto with = [&](size_t place, uint8_t byte) {
        Bytes damaged = job;
        damaged[place] = byte;
        return damaged;
    };
    // Three commands of 32 bytes with 8 bytes of content each, then the 32 bytes that lead the
    // plane.
    constexpr size_t yellow = 3 * 40 + 32; // where its plane begins
    EXPECT_EQ(refusal(job), "none");
    // The width is stored low byte first: 1920 is 0x0780, and with 0x7F in front it reads as
    // 0x077F, which is 1919.
    EXPECT_EQ(refusal(with(yellow + 18, 0x7F)), "Incorrect horizontal resolution (1919), aborting!");
    // With its low byte at 0 the resolution reads as 0x2E00, which is 11776.
    EXPECT_EQ(refusal(with(yellow + 42, 0)), "Unrecognized printjob resolution (11776), aborting!");
    // The byte before the plane is the last digit of its length.
    EXPECT_EQ(refusal(with(yellow - 1, 'x')), "No length in the printjob");
    EXPECT_EQ(refusal(Bytes(job.begin(), job.end() - 33)), "The printjob ends in a command");
    Bytes plane = plane_header(5000);
    // The plane is as long as its header says, so the number of rows is the only thing left to
    // refuse.
    plane.resize(plane_size(5000));
    EXPECT_EQ(refusal(command("IMAGE", "YPLANE", {reinterpret_cast<const char *>(plane.data()), plane.size()})),
              "Invalid panorama size (5000 rows)");

    Panel panel = split_panorama(job, SeamTable(DNP_DATA)).front();
    panel.is_last = true; // and yet it says that another one follows
    EXPECT_FALSE(is_sound(panel));
    // Put back, so that only the second CONT_PANORAMA can make the panel unsound.
    panel.is_last = false;
    const Bytes twice = command("CNTRL", "CONT_PANORAMA", "00010200");
    panel.data.insert(panel.data.begin(), twice.begin(), twice.end());
    EXPECT_FALSE(is_sound(panel));
}

TEST_F(PanoramaJob, ReadsTheTableOfTheSeams) {
    // Writes a record for each 30 rows, with blanks, tabs and commas mixed as separators. The
    // third value after the distance is the number of the record, which tells the test which one
    // was used.
    const auto table = [&](int records, const char *first_line) {
        std::ofstream out(file("LUTData_0010.csv").toStdString());
        out << first_line << "\n";
        for (int i = 0; i < records; ++i)
            out << "REC, " << i * 30 << "\t0.1 0.2," << i << ",0.4,0.5,0.6\n";
        // The last lines may still be in the buffer, and the table is read right after this.
        out.close();
        return SeamTable(folder_.path().toStdString());
    };
    const SeamTable seams = table(21, "name,row");
    // A distance takes the record at or below it: 599 / 30 gives 19, and only 600 reaches 20.
    for (const auto &[distance, record] : {std::pair{1, 0}, {30, 1}, {599, 19}, {600, 20}})
        EXPECT_EQ(seams.of_beginning(distance, SeamTable::cyan), record);
    EXPECT_EQ(seams.of_ending(5, SeamTable::magenta), 0.5);
    // 19 records end at 540 and are too few; 21 reach 600.
    EXPECT_THROW(table(19, "name,row"), std::runtime_error);
    EXPECT_THROW(table(21, ""), std::runtime_error);
    // A first line that already holds a record is refused, as is an empty one, so a table without
    // its heading can't lose a record unnoticed.
    EXPECT_THROW(table(21, "REC,1,2"), std::runtime_error);
}
