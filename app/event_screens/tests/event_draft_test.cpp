/*
 * Checks how the texts of the editor become an event and back. A draft is taken from the event
 * when the editor opens, and applyTo() later compares the edited draft with that first one. What
 * differs goes into the present event, so changes made meanwhile by others survive.
 */
#include "event_screens/event_draft.h"

#include <gtest/gtest.h>

TEST(EventDraft, ReadsOnlyPlainNumbersAsAmounts) {
    // An empty optional means that the text is no amount. Spaces around a number are fine;
    // separators, words and exponents are not.
    const std::pair<const char *, std::optional<double>> cases[] = {
        {"1500", 1500}, {" 99.5 ", 99.5}, {"-20", -20}, {".5", 0.5},
        {"1,500", {}},  {"约两千", {}},   {"", {}},     {"1e3", {}},
    };
    for (const auto &[text, amount] : cases)
        EXPECT_EQ(amountFrom(text), amount) << text;
    EXPECT_EQ(amountText(1000), "1000.0");
    EXPECT_EQ(amountText(99.5), "99.5");
    EXPECT_EQ(amountText({}), "");
}

TEST(EventDraft, ChangesOnlyWhatWasEdited) {
    Event event;
    event.name = "婚礼";
    event.location = "上海";
    event.date = QDateTime({2026, 5, 1}, {10, 0});
    event.templateIds = QStringList{"tpl-001", "gone"}; // one that exists on another booth
    event.depositAmount = event.pendingAmount = 1000;
    const EventDraft opened = EventDraft::of(event);
    EXPECT_EQ(opened.type, "wedding");

    Event present = event; // as other booths have changed it meanwhile
    present.location = "杭州";
    present.welcome.titleZh = "我们";
    present.shotCount = 7;
    EventDraft draft = opened;
    const Event untouched = present;
    draft.applyTo(present, opened);
    EXPECT_EQ(present, untouched);

    draft.name = " 小满的婚礼 ";
    draft.type = "party";
    // A text that can't be read leaves the deposit at 1000, while an emptied field removes the
    // pending amount.
    draft.deposit = "1,500"; // saves nothing
    draft.pending = "";
    draft.applyTo(present, opened);
    EXPECT_EQ(present.name, "小满的婚礼");
    EXPECT_EQ(present.type, "party");
    EXPECT_EQ(present.location, "杭州");
    EXPECT_EQ(present.welcome.titleZh, "我们");
    EXPECT_EQ(present.depositAmount, 1000);
    EXPECT_FALSE(present.pendingAmount);
    EXPECT_EQ(present.templateIds, event.templateIds);
    EXPECT_EQ(present.date, event.date);
}

TEST(EventDraft, TheFirstTemplateIsTheUsualOne) {
    EventDraft draft;
    // "1" is chosen first and becomes active. Without it "2" follows; taking away "3" changes
    // nothing, and with the last one gone the active id is empty.
    for (const char *id : {"1", "2", "3"})
        draft.toggleTemplate(id);
    EXPECT_EQ(draft.activeTemplateId, "1");
    draft.toggleTemplate("1");
    EXPECT_EQ(draft.activeTemplateId, "2");
    draft.toggleTemplate("3");
    EXPECT_EQ(draft.activeTemplateId, "2");
    draft.toggleTemplate("2");
    EXPECT_EQ(draft.activeTemplateId, "");
}
