/*
 * Draws templates for real and checks the pixels that come out. The first test puts the default
 * templates and one with an opaque frame on a QML page, clicks its star and samples the grabbed
 * window. The second paints a single item onto an image, without a window, and changes its preview
 * between paints. Both use the same framed template and know its frame by one colour.
 */
#include "templates/built_in_templates.h"
#include "templates/inside/preview_painter.h"
#include "templates/inside/template_picture.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <gtest/gtest.h>

namespace {

// In a window of 1280 by 800 the cells are 320 by 400, four in a row. Only the first cell has a
// star, so one click must raise stars to exactly 1. The card stack begins at x 980, right of the
// third column, which ends at 960 and is sampled by the test.
const char *const gallery = R"(
import QtQuick
import Kiosk.Templates

Rectangle {
    id: page

    property var previews
    property int stars: 0

    color: "#F6F8F2"

    GridView {
        anchors.fill: parent
        cellWidth: width / 4
        cellHeight: height / 2
        model: page.previews
        delegate: Item {
            id: cell

            required property var modelData
            required property int index

            width: GridView.view.cellWidth
            height: GridView.view.cellHeight

            TemplateRenderer {
                anchors.fill: parent
                anchors.margins: 10
                preview: cell.modelData
                samplePhotos: cell.index % 2 === 1
                showPhotoCount: true
                showFavourite: cell.index === 0
                onFavouriteClicked: ++page.stars
            }
        }
    }
    TemplateCardStack {
        x: 980
        y: 420
        width: 280
        height: 360
        cards: page.previews.slice(1)
        card: Component {
            TemplateRenderer {
                preview: parent.modelData
            }
        }
    }
})";

QByteArray redFrame() {
    QImage picture(60, 90, QImage::Format_RGB32);
    picture.fill(QColor("#C85432"));
    QByteArray png;
    QBuffer buffer(&png);
    picture.save(&buffer, "PNG");
    return png;
}

// Photos below an opaque frame, on a landscape paper.
TemplatePreview framed() {
    TemplatePreview preview;
    preview.design.orientation = CanvasOrientation::Landscape;
    preview.design.elements = gridFourPreset();
    TemplateElement frame;
    frame.type = ElementType::Image;
    frame.w = frame.h = 1;
    frame.assetPath = "frame";
    preview.design.elements << frame;
    frame.type = ElementType::Qr;
    frame.w = 0.1;
    frame.h = 0.15;
    preview.design.elements << frame;
    preview.assets.pictures["frame"] = redFrame();
    return preview;
}

} // namespace

TEST(TemplateRenderer, ShowsEveryTemplateOnAPage) {
    QVariantList previews;
    for (const Template &design : buildDefaultTemplates())
        previews << QVariant::fromValue(TemplatePreview{design, {}});
    previews << QVariant::fromValue(framed());

    QQuickView view;
    view.engine()->addImportPath("qrc:/qt/qml");
    QQmlComponent component(view.engine());
    component.setData(gallery, {});
    QObject *root = component.createWithInitialProperties({{"previews", previews}});
    ASSERT_TRUE(root) << component.errorString().toStdString();
    view.setContent({}, &component, root);
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.resize(1280, 800);
    view.show();
    EXPECT_TRUE(page::click(view, "favouriteStar"));
    EXPECT_EQ(root->property("stars"), 1);

    // The frame's picture comes from a worker and leaves the slots open.
    const QPoint frame(800, 505), slot(690, 530);
    // The point (800, 505) lies in column 800 / 320 = 2 and row 505 / 400 = 1, which is cell 1 * 4
    // + 2 = 6. The framed template must therefore be the seventh preview; another number of
    // templates before it calls for other points.
    EXPECT_TRUE(waitFor([&] { return view.grabWindow().pixelColor(frame) == QColor("#C85432"); }));
    // Comes after the wait, since an open slot proves nothing while the frame itself is still
    // missing.
    EXPECT_NE(view.grabWindow().pixelColor(slot), QColor("#C85432"));
    EXPECT_TRUE(page::savePicture(view, "templates"));
}

TEST(TemplatePicture, KeepsItsPicturesWhileTheTemplateIsEdited) {
    TemplatePicture item;
    item.setSize({300, 200});
    const auto frameColour = [&] {
        QImage canvas(300, 200, QImage::Format_RGB32);
        QPainter painter(&canvas);
        item.paint(&painter);
        return canvas.pixelColor(150, 4);
    };
    TemplatePreview preview = framed();
    item.setPreview(preview);
    ASSERT_TRUE(waitFor([&] { return frameColour() == QColor("#C85432"); }));
    // Moves the frame's element one place back. The paint that follows isn't waited for, so a
    // picture that had to be loaded anew would show as a gap.
    preview.design.elements.prepend(TemplateElement{.id = "below", .type = ElementType::Text});
    item.setPreview(preview);
    EXPECT_EQ(frameColour(), QColor("#C85432"));
    // The bytes differ now, and still no paint may come without a frame.
    preview.assets.pictures["frame"] = redFrame() + "of another version";
    item.setPreview(preview);
    EXPECT_EQ(frameColour(), QColor("#C85432"));
}
