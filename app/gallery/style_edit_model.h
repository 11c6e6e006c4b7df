#pragma once

#include "gallery/ai_effect_model.h"

// Opens a finished print for other AI styles, as StyleEditor shows it, and keeps the result.
class StyleEditModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(AiEffectModel *effect READ effect NOTIFY changed) // while a print is open

public:
    explicit StyleEditModel(const AiEffectModel::Services &services) : services_(services) {}

    bool canEdit(const GalleryItem &print) const { return services_.prints.canOpen(print); }
    // `chosen` is the print itself, or the one in styles that lies with its photos.
    void start(const GalleryItem &print, const QString &chosen);
    AiEffectModel *effect() const { return effect_.get(); }

    Q_INVOKABLE void close();

signals:
    void changed();
    void kept(const QString &chosen, const GalleryItemRef &print); // what became of the chosen one

private:
    static QCoro::Task<> open(QPointer<StyleEditModel> self, AiEffectModel::Services services, GalleryItem print,
                              QString chosen);
    static QCoro::Task<> keep(QPointer<StyleEditModel> self, AiEffectModel::Services services, GalleryItem print,
                              QString chosen, StyledPrint styled, NoticeService::Answer answer);
    void show(const GalleryItem &print, const QString &chosen, const StyledPrint &styled);

    const AiEffectModel::Services services_;
    bool isOpening_ = false;
    std::unique_ptr<AiEffectModel> effect_;
};
