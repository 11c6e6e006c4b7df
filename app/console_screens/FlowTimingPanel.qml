import QtQuick
import Kiosk.ConsoleScreens
import Kiosk.Ui

// How long the guests' pages wait after a photo and after the finished print.
Column {
    id: panel

    required property FlowTimingModel model

    width: parent?.width ?? 0
    spacing: 16

    FlowTimingRow {
        step: "review"
        label: Texts.get("flow_review_title")
        hint: Texts.get("flow_review_hint")
        on: panel.model.reviewEnabled
        seconds: panel.model.reviewSeconds
        saving: panel.model.saving
        onSaveAsked: (enabled, typed) => panel.model.save(FlowTimingModel.Review, enabled, typed)
    }
    FlowTimingRow {
        step: "compose"
        label: Texts.get("flow_compose_title")
        hint: Texts.get("flow_compose_hint")
        on: panel.model.composeEnabled
        seconds: panel.model.composeSeconds
        saving: panel.model.saving
        onSaveAsked: (enabled, typed) => panel.model.save(FlowTimingModel.Compose, enabled, typed)
    }
    Remark {
        width: parent.width
        text: Texts.get("flow_timing_scope")
    }
}
