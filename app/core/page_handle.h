#pragma once

#include "core/navigator.h"

// What a page's model knows of its own page, and may do with it. It lives as long as the page.
class PageHandle : public QObject {
    Q_OBJECT

public:
    PageHandle(Navigator &navigator, const Navigator::Page &page);

    const QVariantMap &arguments() const { return page_.arguments; }

    bool isOnTop() const { return isOnTop_; } // not covered by another page

    // For what a page does by itself, such as asking devices: now, and again after each pause. It rests while the page
    // is covered, and ends with its owner.
    void repeat(QObject &owner, std::chrono::milliseconds pause, std::function<void()> action) const;

    void close(const QVariant &result = {}) { navigator_.close(page_.id, result); }

    // Before the page is left, by whatever door (back, side panel, exit). Unsaved changes need it.
    void setQuestion(Navigator::Question question) { navigator_.setQuestion(page_.id, std::move(question)); }

signals:
    void changed();

private:
    Navigator &navigator_;
    const Navigator::Page page_;
    bool isOnTop_;
};
