#pragma once

#include <QObject>
#include <QUrl>
#include <QtQml/qqmlregistration.h>

// The styles for pages: `AiStyles.all`, and the picture that shows what one does.
class AiStyleList : public QObject {
    Q_OBJECT
    QML_NAMED_ELEMENT(AiStyles)
    QML_SINGLETON
    Q_PROPERTY(QStringList all READ all CONSTANT)

public:
    static QStringList all();
    Q_INVOKABLE static QUrl sample(const QString &style); // "none": the photo as it is
};
