/*
 * Runs the filter service on the shipped films and on a fresh folder of custom filters for each
 * test. The tests cover strengths and the order of steps, what remains after a restart, and what
 * must stay untouched when loading or importing fails. Coroutines are run to their end with
 * async::wait(), so that the checks after them see the finished state.
 */
#include "looks/filter_service.h"

#include "base/files.h"
#include "base/json.h"
#include "base/wait.h"
#include "looks/cube_file.h"
#include "platform/app_paths/app_paths.h"
#include "testing/full_disk.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// The order of the members counts: own and index are built from folder, and the service from
// filmFolder and own. The files that write() makes lie beside the service's own folder, not in it,
// so listing that folder shows just what the service put there.
struct FilterServiceTest : testing::Test {
    const QString filmFolder = AppPaths::shipped("assets/filters/didur");
    const QTemporaryDir folder;
    const QString own = folder.filePath("filters"), index = own + "/filters_meta.json";
    FilterService service{filmFolder, own};

    QString write(const QString &name, const QByteArray &content) {
        replaceFile(folder.filePath(name), content);
        return folder.filePath(name);
    }
    // Number 3 is the red of the second point, which is pure red in the plain table. Halved, it
    // makes the table differ from one that changes nothing, and 0.5 survives being written as text
    // exactly. The ending in capitals must be accepted too.
    QString warmCube() {
        ColorTable table;
        table.values[3] = 0.5f;
        return write("Warm Tone.CUBE", toCube(table));
    }
};

} // namespace

TEST_F(FilterServiceTest, HasEveryFilm) {
    async::wait(service.films().load());
    ASSERT_EQ(service.films().films().size(), 68);
    const ColorMatrix any = service.films().films()[5].matrix;
    const QString first = service.films().films()[0].id;
    for (const Film &film : service.films().films()) {
        const ColorLook look = service.look(film.id, 1);
        ASSERT_TRUE(look.table && isEffectiveTable(*look.table)) << film.id.toStdString();
        EXPECT_TRUE(QFile::exists(film.preview)) << film.preview.toStdString();
        // The live picture shows skin nearly as the photo will.
        const std::array<double, 3> skin{0.63, 0.49, 0.34}, seen = sampleColorTable(*look.table, skin);
        for (size_t c = 0; c < 3; ++c) {
            // The matrix by hand, with colours from 0 to 1: the fifth number is in levels and so
            // is divided by 255. The fourth is left out, as it belongs to alpha.
            const double live = look.matrix[5 * c] * skin[0] + look.matrix[5 * c + 1] * skin[1] +
                                look.matrix[5 * c + 2] * skin[2] + look.matrix[5 * c + 4] / 255;
            // 0.04 is about ten levels of 255.
            EXPECT_NEAR(live, seen[c], 0.04) << film.id.toStdString();
        }
    }
    // Films take their strength whole but not above 1, and at 0 they need no table.
    EXPECT_EQ(service.look(first, 1.2).table->strength, 1);
    EXPECT_FALSE(service.look(first, 0).table);
    EXPECT_EQ(service.look(first, 1, FilmEffects{.grain = 0.1}).table->filmEffects.grain, 0.1);
    EXPECT_NE(any, identityMatrix);
}

TEST_F(FilterServiceTest, DamagedFilmsCostOnlyTheFilms) {
    QDir().mkpath(folder.filePath("films"));
    for (const char *file : {"catalog.json", "tables.rgb"})
        QFile::copy(filmFolder + "/" + file, folder.filePath("films/") + file);
    QFile tables(folder.filePath("films/tables.rgb"));
    // One byte less must be enough to refuse all the films, not just the last.
    tables.resize(tables.size() - 1);
    FilterService damaged(folder.filePath("films"), own);
    EXPECT_THROW(async::wait(damaged.films().load()), Problem);
    EXPECT_TRUE(damaged.films().films().isEmpty());
    EXPECT_TRUE(damaged.find("bw"));
    // The length is right again, with a zero as the last byte. The same object must now load, so
    // the failure may not have left it half filled.
    tables.resize(tables.size() + 1);
    async::wait(damaged.films().load());
    EXPECT_EQ(damaged.films().films().size(), 68);
}

TEST_F(FilterServiceTest, BuiltInFiltersWorkAtThreeQuarters) {
    EXPECT_EQ(builtInFilters().size(), 29);
    // 4/3 times 0.75 is 1, which must give the matrix back unchanged.
    EXPECT_EQ(service.look("bw", 4 / 3.0).matrix, service.find("bw")->matrix);
    // The first number of grey() is 0.3086, and three quarters of the way there from 1 is 0.48145.
    EXPECT_NEAR(service.look("bw", 1).matrix[0], 1 + (0.3086 - 1) * 0.75, 1e-9);
    EXPECT_EQ(service.look("film_grain", 0.6).grain, 0.6);
    for (const char *id : {"original", "gone"})
        EXPECT_EQ(service.look(id, 1).matrix, identityMatrix);
    // Of several steps a colour sees the last one first: warmer, then more contrast, then brighter.
    const ColorMatrix gold = service.find("qinglan_gold")->matrix;
    // 6.12 - 15.36 = -9.24. With brightness before contrast its 6.12 would be multiplied by 1.12
    // as well, giving about -8.51.
    EXPECT_NEAR(gold[4], 0.04 * 153 + 128 * (1 - 1.12), 1e-9);
}

TEST_F(FilterServiceTest, KeepsWhatWasBroughtIn) {
    const QString warm = async::wait(service.custom().import(warmCube(), ""));
    const QString grey = async::wait(service.custom().import(
        write("grey.json", R"({"matrix": [[0.3,0.6,0.1],[0.3,0.6,0.1],[0.3,0.6,0.1],[0,0,0,1]]})"), "灰"));
    EXPECT_EQ(service.find(warm)->name, "Warm Tone");
    EXPECT_TRUE(QFile::exists(own + "/" + warm + ".cube"));

    // A second service on the same folder stands for a restart: what it knows can only come from
    // the files.
    FilterService again(filmFolder, own);
    async::wait(again.custom().load());
    ASSERT_EQ(again.custom().filters().size(), 2);
    // The matrix is there although the table is not in memory yet, so live pictures can show the
    // filter at once.
    EXPECT_EQ(again.find(warm)->matrix, service.find(warm)->matrix);
    EXPECT_FALSE(again.look(warm, 1).table);                            // not before it is used
    const QJsonObject words = async::wait(again.describe(warm, 1, {})); // which uses it
    EXPECT_EQ(parseCube(words["lutSource"].toString().toUtf8()).values[3], 0.5f);
    // describe() has prepared the filter, so look() now finds its table, at three quarters of
    // strength 1.
    EXPECT_EQ(again.look(warm, 1).table->strength, 0.75);

    async::wait(again.custom().remove(warm));
    EXPECT_FALSE(QFile::exists(own + "/" + warm + ".cube"));
    EXPECT_TRUE(again.find(grey));
    EXPECT_EQ(again.custom().filters().size(), 1);
}

TEST_F(FilterServiceTest, AFailedImportChangesNothing) {
    const QString warm = async::wait(service.custom().import(warmCube(), "暖"));
    const QByteArray before = readFile(index);
    const QStringList files = QDir(own).entryList(QDir::Files);
    QFile huge(folder.filePath("huge.cube"));
    // One byte more than the largest 32-bit int.
    ASSERT_TRUE(huge.open(QFile::WriteOnly) && huge.resize(qint64(2) << 30)); // a hole, not 2 GB
    // A table cut off after the first of its 35,937 rows, a file too large, and one that does not
    // exist.
    for (const QString &file :
         {write("cut.cube", "LUT_3D_SIZE 33\n0 0 0\n"), huge.fileName(), folder.filePath("none.xmp")})
        EXPECT_THROW(async::wait(service.custom().import(file, "x")), Problem) << file.toStdString();
    {
        // Written before the disk fills up, as this file needs room itself. The disk is full only
        // until the end of the block.
        const QString good = warmCube();
        const FullDisk disk;
        EXPECT_THROW(async::wait(service.custom().import(good, "x")), Problem);
    }
    // The index must match byte for byte, and neither a stray file nor an entry in memory may be
    // left from the failed imports.
    EXPECT_EQ(readFile(index), before);
    EXPECT_EQ(QDir(own).entryList(QDir::Files), files);
    EXPECT_EQ(service.custom().filters().size(), 1);
}

TEST_F(FilterServiceTest, ADamagedListIsSetAside) {
    QDir().mkpath(own);
    replaceFile(
        index, R"([{"id": "usr_f_1"}, {"id": "../../x", "sourceFile": "a.cube"}, {"id": "usr_f_2", "matrix": [[1]]}])");
    async::wait(service.custom().load());
    ASSERT_EQ(service.custom().filters().size(), 1);
    // Cut off in the middle, the list cannot be read at all. The filter loaded before must go too,
    // and the one file left in the folder is the old index under another name.
    replaceFile(index, R"([{"id": "usr_f_1", )");
    async::wait(service.custom().load());
    EXPECT_TRUE(service.custom().filters().isEmpty());
    EXPECT_FALSE(QFile::exists(index));
    EXPECT_EQ(QDir(own).entryList(QDir::Files).size(), 1);
}
