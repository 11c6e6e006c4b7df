/*
 * Runs the scene analysis and the exposure planning in a closed loop with a simulated camera body,
 * with no driver or dialog between them. Each round takes a photo, decodes it small, finds the
 * faces and plans from the settings the body holds at that moment. The first two plans are written
 * back, so the next photo shows their effect. The third must come out empty, with only a small
 * exposure error left.
 */
#include "beauty/metering_faces.h"
#include "camera_control/exposure_plan.h"
#include "pictures/photo_codec.h"
#include "platform/fake_eos_camera/fake_eos_body.h"

#include <QDir>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

using namespace camera_param;

namespace {

// A camera body in some light, without a cable.
class Body {
public:
    Body(const QString &photos, const FakeEosLight &light) : body_(FakeEosPictures(photos), 0) {
        body_.setLight(light);
    }
    QByteArray shoot() {
        body_.handle(0x9128, {2}, {});
        return body_.photos().last().bytes;
    }
    // The block holds three little-endian 32-bit numbers: its own length of 12, the property code
    // and the new value. Only the name and the target of a step are used, so its old value need
    // not match the body.
    void write(const ParamStep &step) {
        QByteArray block(12, '\0');
        qToLittleEndian<quint32>(12, block.data());
        qToLittleEndian<quint32>(settingOf(step.name).eosCode, block.data() + 4);
        qToLittleEndian<quint32>(quint32(step.to), block.data() + 8);
        EXPECT_EQ(body_.handle(0x9110, {}, block).code, 0x2001) << step.name.toStdString() << step.to;
    }
    CameraParams params() const {
        CameraParams params;
        for (const QString &name : {aperture, shutterSpeed, iso, whiteBalance}) {
            const auto code = quint16(settingOf(name).eosCode);
            params.settings[name] = {body_.property(code), {}};
            for (const quint32 choice : body_.choices(code))
                params.settings[name].options.push_back(choice);
        }
        return params;
    }

private:
    FakeEosBody body_;
};

} // namespace

// Whatever the light, two test shots are enough: the next one finds nothing to mend.
TEST(Calibration, MakesGroupsBrightAndClearInAnyLight) {
    for (const char *photo : {"2007_007763", "2008_002470", "2009_004587"}) {
        const QTemporaryDir folder;
        const QString name = QString(photo) + ".jpg";
        ASSERT_TRUE(QFile::copy("/usr/share/doc/libdlib19.1/examples/faces/" + name, folder.filePath(name)));
        for (const auto &[stops, kelvin] : {std::pair(-2.0, 3200), {-1.0, 5200}, {0.0, 3200}, {1.5, 5200}}) {
            Body body(folder.path(), {.stops = stops, .kelvin = kelvin});
            body.write({whiteBalance, 0, 1}); // daylight, as somebody left it
            QList<ParamStep> plan;
            SceneAnalysis scene;
            for (int run = 1; run <= 3; ++run) {
                const QImage picture = decodePhoto(body.shoot(), 960);
                scene = analyseScene(picture, {.faces = detectMeteringFaces(picture)});
                plan = buildExposurePlan(scene, {}, body.params());
                if (run < 3) std::ranges::for_each(plan, [&](const ParamStep &step) { body.write(step); });
            }
            EXPECT_TRUE(plan.isEmpty()) << photo << " " << stops << " " << kelvin << " ev " << scene.ev;
            EXPECT_GT(scene.people, 0) << photo << " " << stops << " " << kelvin;
            // With the ISO at the ceiling of the default options, that setting has no more light
            // to give, so a rest of up to 0.8 is accepted instead of 0.35.
            const bool isAtLimit = body.params().value(iso) == CalibrationOptions().isoCeiling;
            EXPECT_LT(std::abs(scene.ev), isAtLimit ? 0.8 : 0.35) << photo << " " << stops << " " << kelvin;
        }
    }
}
