#pragma once

#include "core/navigator.h"
#include "gallery/offered_template.h"
#include "gallery/rebeauty.h"
#include "print_screens/print_desk.h"

// Leads a print through its second retouching: the operator chooses a look for its first original, on a page of its
// own, and a template if the print's own is gone.
class SecondEditModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(bool possible READ isPossible CONSTANT)
    Q_PROPERTY(QList<OfferedTemplate> templates MEMBER templates_ NOTIFY changed)

public:
    struct Services {
        Rebeauty &rebeauty;
        EventService &events;
        TemplateService &templates;
        Navigator &navigator;
        PrintDesk desk;
        // What the page for the look closes with; none while there is no such page.
        std::function<QCoro::Task<PhotoLook>(const QVariantMap &settings)> lookOf;
    };
    explicit SecondEditModel(const Services &services) : services_(services) {}

    bool isPossible() const { return services_.lookOf != nullptr; }
    void start(const GalleryItemRef &print); // nothing while the photos of another one are looked for

    Q_INVOKABLE void chooseTemplate(const QString &id); // empty: none was chosen

signals:
    void changed();
    void templateWanted();

private:
    void work(QCoro::Task<> task, const NoticeService::Answer &answer);
    QCoro::Task<> prepare(GalleryItem print, NoticeService::Answer answer);
    void editOn(const Template &design);
    static QCoro::Task<> edit(Services services, Rebeauty::Edit edit, NoticeService::Answer answer);

    const Services services_;
    bool isSearching_ = false;
    Rebeauty::Edit asking_; // for the template of this one
    QList<OfferedTemplate> templates_;
};
