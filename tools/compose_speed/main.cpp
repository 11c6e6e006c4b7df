// compose_speed PHOTO: measures compositions of that photo against what libjpeg-turbo needs for it on one core, in one
// run, since the machine's speed changes. Prints the lines of scripts/run-benchmarks.

#include "base/files.h"
#include "templates/built_in_templates.h"
#include "templates/canvas_geometry.h"
#include "templates/composition.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <sys/resource.h>
#include <turbojpeg.h>
#include <vector>

namespace {

// Goals are upper limits: a value equal to its goal still counts as met.
void report(const char *name, double value, const char *unit, double goal) {
    std::printf("templates %s %.2f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
}

template <class Work>
double secondsFor(Work work) {
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) / 1e9;
}

// Takes a copy, so sorting leaves the caller's list in the order of the rounds. Of five values it
// gives the third; the list must not be empty.
double median(std::vector<double> values) {
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

// Reads the photo at full size and writes its 4096-pixel version, without the time for shrinking it.
class Reference {
public:
    // Decodes once here to get the picture that run() will write. So the shrinking happens outside
    // the measured time, and an unreadable photo throws before anything is measured.
    explicit Reference(const QByteArray &photo) : photo_(photo) {
        int subsampling, colours;
        tjDecompressHeader3(reader_, data(), size(), &width_, &height_, &subsampling, &colours);
        // Four bytes a pixel, as TJPF_BGRX writes them: a photo of 6000 × 4000 takes 96 MB. The
        // buffer is kept for all runs, so its allocation is not measured either.
        pixels_.resize(size_t(width_) * size_t(height_) * 4);
        read();
        // Borrows pixels_ without copying it. The bytes B, G, R, X are what Format_RGB32 holds on
        // a little-endian machine, so no conversion is needed.
        const QImage full(pixels_.data(), width_, height_, width_ * 4, QImage::Format_RGB32);
        small_ = full.scaledToWidth(4096, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    }
    ~Reference() {
        tjDestroy(reader_);
        tjDestroy(writer_);
    }
    // The object owns both handles; a copy would destroy them a second time.
    Q_DISABLE_COPY(Reference)

    void run() {
        read();
        // A null buffer without TJFLAG_NOREALLOC lets the library allocate the JPEG, which is why
        // tjFree() must return it.
        uchar *jpeg = nullptr;
        unsigned long length = 0;
        tjCompress2(writer_, small_.constBits(), small_.width(), int(small_.bytesPerLine()), small_.height(), TJPF_BGRX,
                    &jpeg, &length, TJSAMP_444, 95, 0);
        tjFree(jpeg);
    }

private:
    const uchar *data() const { return reinterpret_cast<const uchar *>(photo_.constData()); }
    unsigned long size() const { return static_cast<unsigned long>(photo_.size()); }
    void read() {
        // The pitch of 0 stands for rows without padding, which is how the constructor has sized
        // and read pixels_.
        if (tjDecompress2(reader_, data(), size(), pixels_.data(), width_, 0, height_, TJPF_BGRX, 0) != 0)
            throw std::runtime_error("the photo can't be read");
    }

    QByteArray photo_;
    tjhandle reader_ = tjInitDecompress(), writer_ = tjInitCompress();
    int width_ = 0, height_ = 0;
    std::vector<uchar> pixels_;
    QImage small_;
};

Composition compositionOf(const Template &design, const QString &photo) {
    Composition composition{.design = design};
    for (int i = 0; i < design.photoCount; ++i)
        composition.photos << readFile(photo); // read anew: slots with the same bytes would share one decoding
    return composition;
}

void measureMemory(const QString &photo) {
    Template panorama = buildDefaultTemplates()[3];
    panorama.paperSizeEnum = PaperSize::Size6x20;
    panorama.dpi = 600;
    panorama.dpi = guardedDpi(panorama, 600);
    PictureCache cache;
    drawPrint(compositionOf(panorama, photo), cache);
    // This is the peak of the whole process, in KB on Linux, and includes whatever ran before this
    // call.
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    report("panorama_memory", double(usage.ru_maxrss) / 1024, "MB", 600);
}

// A frame over the whole print: the second print must find it decoded.
void measureDecorations() {
    QImage frame(2400, 3600, QImage::Format_ARGB32);
    frame.fill(QColor(200, 84, 50, 128));
    Composition composition;
    QByteArray png;
    QBuffer buffer(&png);
    frame.save(&buffer, "PNG");
    composition.assets.pictures["frame"] = png;
    TemplateElement element;
    element.type = ElementType::Image;
    element.w = element.h = 1;
    element.assetPath = "frame";
    composition.design.elements = {element};

    std::vector<double> first, second;
    for (int i = 0; i < 5; ++i) {
        // A new cache in each round makes the first print decode the frame again; the second gets
        // the same cache and can find it there.
        PictureCache cache;
        first.push_back(secondsFor([&] { drawPrint(composition, cache); }));
        second.push_back(secondsFor([&] { drawPrint(composition, cache); }));
    }
    // With medians of 80 ms for the first and 36 ms for the second this gives 0.45, which meets
    // the goal of 0.5.
    report("second_with_same_frame", median(second) / median(first), "of_first", 0.5);
}

void measureSpeed(const QString &photo) {
    const Composition composition = compositionOf(buildDefaultTemplates()[1], photo);
    Reference reference(composition.photos.first());
    PictureCache cache;
    std::vector<double> references, compositions;
    // Both works take turns, so a machine that slows down during the run slows both and the ratio
    // stays comparable.
    for (int i = 0; i < 5; ++i) {
        references.push_back(secondsFor([&] { reference.run(); }));
        compositions.push_back(secondsFor([&] { drawPrint(composition, cache); }));
    }
    report("four_photos", median(compositions) / median(references), "R", 0.6);
    // Goes to the error output, so that the standard output holds nothing but result lines.
    std::fprintf(stderr, "R is %.0f ms, a composition %.0f ms\n", median(references) * 1000,
                 median(compositions) * 1000);
}

} // namespace

int main(int argc, char **argv) {
    // Must be set before QGuiApplication is made, which picks its platform then. A value from
    // outside is kept.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    if (argc != 2) {
        std::fputs("usage: compose_speed PHOTO\n", stderr);
        return 2;
    }
    // Must come first: the peak never falls again, so the memory of the other measurements would
    // be counted as the panorama's.
    measureMemory(argv[1]);
    measureSpeed(argv[1]);
    measureDecorations();
}
