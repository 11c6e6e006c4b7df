#pragma once

#include "ai_styles/ai_style.h"
#include "core/locale_service.h"
#include "session/composite_variants.h"
#include "session/session_flow.h"
#include "ui/notice_service.h"

// One guest's finished print, from the kept photos to its files. It lives until that is done, also when its page has
// gone and the next guest is there, who neither hears nor reads what goes wrong with it.
class GuestPrint : public QObject, public std::enable_shared_from_this<GuestPrint> {
    Q_OBJECT

public:
    enum class State {
        Open,    // the guest looks at it
        Left,    // the guest has gone: it is finished and stored all the same
        GivenUp, // the same guest has another one of these photos: nothing more of it is stored
    };

    // Takes the photos that the session has now. A guest waits no longer than `patience`, but the work goes on.
    GuestPrint(SessionFlow &session, SessionFolder &folder, PreComposition &composition, CompositeVariants &variants,
               AiStyle &ai, NoticeService &notices, const LocaleService &locale,
               std::chrono::milliseconds patience = std::chrono::minutes(1));

    void compose(); // a later call replaces the result of the one before, unless it fails
    void leave();
    State state() const { return state_; }
    bool isLatest() const; // no other guest has come since, and this one has no other print

    const AiChoice &choice() const { return choice_; }
    void choose(const AiChoice &choice); // the print follows, as in compose(); the same again tries what has failed

    bool isComposing() const { return composing_; }
    bool isPainting() const { return painting_; }   // waits for the AI, which may take minutes; the print is there
    const QString &error() const { return error_; } // why there is no print
    const QByteArray &print() const { return print_; }
    const QImage &picture() const { return picture_; } // of the print, for the screen
    QList<int> styledPhotos() const;                   // that it shows in an AI style somewhere

    const Template &design() const { return design_; }
    const PreComposition::Shots &shots() const { return shots_; }
    const QString &recordId() const { return recordId_; }
    QStringList taskIds() const;
    QFuture<PhotoGroup> group() const { return group_.future(); }
    QFuture<QString> stored() const { return stored_->future(); } // the print's path, empty if it could not be stored

signals:
    void changed();

private:
    using Self = std::shared_ptr<GuestPrint>; // what still runs keeps it alive
    using Styles = QMap<QString, QString>;    // by frame

    struct Made {
        PhotoLook look;
        QByteArray print;
        QImage picture;
    };

    void start();
    void giveUpReplaced();
    static QCoro::Task<> run(Self self, int run);
    static QCoro::Task<> makeFor(Self self, int run);
    static QCoro::Task<Made> make(Self self, PhotoLook look);
    static QCoro::Task<PhotoLook> paint(Self self, Styles styles);
    static QCoro::Task<QString> store(Self self, Made made, QFuture<QString> plain);
    void take(const Made &made);
    bool showsChoice() const;
    void tellOfAi(qsizetype wished, qsizetype painted) const;
    void fail(const QString &reason);
    void say(const char *cue) const;

    SessionFlow &session_;
    SessionFolder &folder_;
    PreComposition &composition_;
    CompositeVariants &variants_;
    AiStyle &ai_;
    NoticeService &notices_;
    const LocaleService &locale_;

    const Template design_;
    const PreComposition::Shots shots_;
    const PhotoLook look_;
    const QString recordId_;
    async::Shared<PhotoGroup> group_;

    AiChoice choice_;
    int run_ = 0;
    bool composing_ = false, painting_ = false;
    State state_ = State::Open;
    bool isLatest_ = true;
    QString error_;
    QByteArray print_;
    QImage picture_;
    QStringList styledFrames_;                 // of the print
    std::optional<async::Shared<Made>> plain_; // without the AI: what guests have meanwhile, and can go back to
    std::optional<async::Shared<QString>> stored_, plainStored_;
    QTimer slow_, tooSlow_;
};
