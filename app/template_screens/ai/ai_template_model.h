#pragma once

#include "core/locale_service.h"
#include "core/page_handle.h"
#include "template_screens/ai/ai_regions.h"
#include "template_screens/ai/reference_crop.h"
#include "templates/ai_job_client.h"
#include "templates/ai_template.h"
#include "templates/template_service.h"

#include <QPointer>

// The page on which the maker's AI turns a print that somebody likes into a template. While nobody knows what became of
// a job, all that was sent stays as it is; whatever goes wrong, nothing that was typed is lost.
class AiTemplateModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY typed)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY typed)
    Q_PROPERTY(QString names READ names WRITE setNames NOTIFY typed)
    Q_PROPERTY(QString date READ date WRITE setDate NOTIFY typed)
    Q_PROPERTY(QStringList papers READ papers CONSTANT)
    Q_PROPERTY(int paper READ paper WRITE setPaper NOTIFY changed) // among these
    Q_PROPERTY(bool landscape READ isLandscape WRITE setLandscape NOTIFY changed)
    Q_PROPERTY(QSize paperPixels READ paperPixels NOTIFY changed)
    Q_PROPERTY(AiRegions *regions READ regions CONSTANT)
    Q_PROPERTY(ReferenceCrop *crop READ crop NOTIFY cropChanged) // while its dialog is open

    Q_PROPERTY(QVariant picture READ picture NOTIFY changed) // on the canvas: a QImage for the screen
    Q_PROPERTY(bool hasReference READ hasReference NOTIFY changed)
    Q_PROPERTY(bool hasResult READ hasResult NOTIFY changed)
    Q_PROPERTY(bool showsResult READ showsResult WRITE showResult NOTIFY changed)
    Q_PROPERTY(QSize paintedSize READ paintedSize NOTIFY changed) // as the service gave it; empty: nothing yet

    Q_PROPERTY(bool working READ isWorking NOTIFY changed) // on a picture
    Q_PROPERTY(bool generating READ isGenerating NOTIFY changed)
    Q_PROPERTY(bool saving READ isSaving NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed) // with any of these
    Q_PROPERTY(bool pending READ isPending NOTIFY changed)
    Q_PROPERTY(bool unsaved READ isUnsaved NOTIFY changed) // the result, which was paid for
    Q_PROPERTY(bool canResume READ canResume NOTIFY changed)
    Q_PROPERTY(bool locked READ isLocked NOTIFY changed)  // what was sent can't be changed
    Q_PROPERTY(QString status READ status NOTIFY changed) // the key of its text
    Q_PROPERTY(QString problem READ problem NOTIFY changed)

public:
    // `pause` lies between two questions for a job.
    AiTemplateModel(AiJobClient &client, TemplateService &templates, const LocaleService &locale, PageHandle &page,
                    std::chrono::milliseconds pause = std::chrono::seconds(2));

    const QString &name() const { return wish_.name; }
    void setName(const QString &name) { type(wish_.name, name); }
    const QString &description() const { return wish_.description; }
    void setDescription(const QString &description) { type(wish_.description, description); }
    const QString &names() const { return wish_.names; }
    void setNames(const QString &names) { type(wish_.names, names); }
    const QString &date() const { return wish_.date; }
    void setDate(const QString &date) { type(wish_.date, date); }
    QStringList papers() const;
    int paper() const;
    void setPaper(int paper);
    bool isLandscape() const { return wish_.orientation == CanvasOrientation::Landscape; }
    void setLandscape(bool landscape);
    QSize paperPixels() const;
    AiRegions *regions() { return &regions_; }
    ReferenceCrop *crop() const { return crop_.get(); }

    QVariant picture() const { return showsResult() ? result_.small : reference_.small; }
    bool hasReference() const { return !reference_.whole.isNull(); }
    bool hasResult() const { return !result_.whole.isNull(); }
    bool showsResult() const { return showsResult_ && hasResult(); }
    void showResult(bool result);
    QSize paintedSize() const { return paintedSize_; }

    bool isWorking() const { return working_; }
    bool isGenerating() const { return job_.isRunning(); }
    bool isSaving() const { return saving_; }
    bool isBusy() const { return working_ || saving_ || isGenerating(); }
    bool isPending() const { return job_.isPending(); }
    bool isUnsaved() const { return hasResult() && !isSaved_; }
    bool canResume() const { return job_.canResume(); }
    bool isLocked() const { return isBusy() || isPending(); }
    QString status() const;
    const QString &problem() const { return problem_; }

    Q_INVOKABLE void resetDescription();
    Q_INVOKABLE void addPhrase(const QString &phrase); // to the description, once
    Q_INVOKABLE void chooseReference(const QString &file);
    Q_INVOKABLE void openCrop();
    Q_INVOKABLE void closeCrop(bool apply);
    Q_INVOKABLE void detectPhotos();
    Q_INVOKABLE void generate(); // or goes on with a job whose outcome is unknown
    Q_INVOKABLE void resume();
    Q_INVOKABLE void save();
    Q_INVOKABLE void goBack() { page_.close(); }
    Q_INVOKABLE void leave(); // though a job is under way, or its picture isn't saved

signals:
    void typed();
    void changed();
    void cropChanged();
    void leaveAsked();

private:
    struct Picture {
        QImage whole, small; // `small` is for the screen
    };
    struct Reference : Picture {
        QByteArray file; // as it was chosen
        QByteArray jpeg; // as the AI gets it
    };
    static Picture fitted(const QByteArray &file, const PictureFit &fit);

    void type(QString &field, const QString &text);
    AiTemplateRequest request() const;
    double aspect() const;
    void changeCanvas();
    void checkAgain();
    void forgetResult();
    void start(QCoro::Task<> work); // on pictures
    static QCoro::Task<> prepareReference(QPointer<AiTemplateModel> self, QString path, std::optional<QRectF> part);
    static QCoro::Task<> readCrop(QPointer<AiTemplateModel> self);
    static QCoro::Task<> detectNow(QPointer<AiTemplateModel> self);

    void take(AiTemplateJob::Step step);
    static QCoro::Task<> ask(QPointer<AiTemplateModel> self, AiTemplateJob::Step step);
    void hear(const AiJobStatus &status);
    static QCoro::Task<> prepareResult(QPointer<AiTemplateModel> self, AiJobStatus status);
    void fail(const Problem &problem);
    static QCoro::Task<> saveNow(QPointer<AiTemplateModel> self);

    AiJobClient &client_;
    TemplateService &templates_;
    const LocaleService &locale_;
    PageHandle &page_;
    AiTemplateRequest wish_; // without its regions
    AiRegions regions_;
    std::unique_ptr<ReferenceCrop> crop_;
    Reference reference_;
    Picture result_;
    QSize paintedSize_;
    bool showsResult_ = true, working_ = false, saving_ = false;
    bool isSaved_ = false; // the result, in a template
    AiJobClient::Owner owner_;
    AiTemplateJob job_;
    QTimer pause_;
    QString problem_;
    bool isIncomplete_ = false; // the request, as `problem_` says
    std::function<void()> leave_;
};
