/*
 * Lets QML pick a camera, start a test of the photo chain and follow it as a growing log. The
 * selection comes from select() or from a listing, and run() hands copies of it and of the chain
 * to static coroutines that report back through add() and finishLast(). Two signals part the
 * state: changed covers the cameras, the selection, loading and the error, logChanged the log and
 * the running flag.
 */
#pragma once

#include "cameras/camera_hub.h"
#include "core/locale_service.h"
#include "core/navigator.h"
#include "events/event_of_today.h"
#include "print_screens/print_desk.h"
#include "templates/print_composer.h"

#include <QPointer>
#include <QtQml/qqmlregistration.h>

// A step of the test with its outcome.
struct LoopLogEntry {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString detail MEMBER detail)
    Q_PROPERTY(int state MEMBER state) // a HardwareTestModel.StepState
    Q_PROPERTY(int milliseconds MEMBER milliseconds)

public:
    QString title, detail;
    int state = 0;
    int milliseconds = 0;
};

// A camera that the test may use.
struct TestCamera {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString detail MEMBER detail)

public:
    // cameras() puts the manufacturer into detail.
    QString id, name, detail;
};

// Tries the whole chain of a guest's photo with one press, from the shutter to the paper. Nothing of it belongs to an
// event, an album or a count.
class HardwareTestModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<TestCamera> cameras READ cameras NOTIFY changed)
    Q_PROPERTY(QString selectedId READ selectedId WRITE select NOTIFY changed)
    Q_PROPERTY(bool loading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString error READ error NOTIFY changed)
    Q_PROPERTY(bool running READ isRunning NOTIFY logChanged)
    Q_PROPERTY(QList<LoopLogEntry> log READ log NOTIFY logChanged)

public:
    // LoopLogEntry keeps this as a plain int, whose default 0 is Running.
    enum StepState { Running, Success, Failure };
    Q_ENUM(StepState)

    struct Chain {
        // References, except for desk, which is copied. Each copy of Chain thus means the same
        // services, and they must outlive a running test, not just the model.
        CameraHub &hub;
        PrintComposer &composer;
        TemplateService &templates;
        EventOfToday &today;
        PrintDesk desk;
    };
    // The chain is copied, while navigator and locale are kept as references and must outlive the
    // model.
    HardwareTestModel(const Chain &chain, Navigator &navigator, const LocaleService &locale);

    QList<TestCamera> cameras() const;
    const QString &selectedId() const { return selectedId_; }
    void select(const QString &id);
    bool isLoading() const { return loading_; }
    const QString &error() const { return error_; }
    bool isRunning() const { return running_; }
    const QList<LoopLogEntry> &log() const { return log_; }

    Q_INVOKABLE void detect();
    Q_INVOKABLE void run();
    Q_INVOKABLE void clearLog();
    Q_INVOKABLE void openCapture() { navigator_.openRoute("/capture"); }
    Q_INVOKABLE void back() { navigator_.replaceRoute("/device-center"); }

signals:
    void changed();
    void logChanged();

private:
    // Defined in the .cpp. The declaration is enough here, because the header handles it through
    // shared_ptr alone.
    struct Results;
    using Step = std::function<QCoro::Task<QString>(std::shared_ptr<Results>)>; // ends with what people read

    using Listing = QCoro::Task<std::vector<CameraDevice *>>;
    // Takes over a task that was already made, so the first listing and detect() differ only in
    // the hub method they call.
    void list(Listing listing);
    static QCoro::Task<> await(Listing listing, QPointer<HardwareTestModel> self);
    static QCoro::Task<> runAll(QPointer<HardwareTestModel> self, Chain chain, QString camera);
    static std::vector<std::pair<const char *, Step>> stepsOf(const Chain &chain, const QString &camera);
    // Static like the steps in stepsOf(), so printing needs nothing of the model and can end after
    // it is gone.
    static QCoro::Task<QString> print(Chain chain, std::shared_ptr<Results> results);
    void add(const LoopLogEntry &entry);
    void finishLast(StepState state, const QString &detail, qint64 milliseconds);

    const Chain chain_;
    Navigator &navigator_;
    const LocaleService &locale_;
    QString selectedId_, error_;
    // running_ makes run() ignore a second press until the closing entry is written.
    bool loading_ = false, running_ = false;
    QList<LoopLogEntry> log_;
};
