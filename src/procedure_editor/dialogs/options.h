#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

#include <QWidget>

#include <optional>

class QCheckBox;

namespace widgets {
class RadioGroup;
}

namespace editor {

// The range buttons beside the boxes of the four options. The last is there on the NG system only.
class OptionFields : public QWidget
{
public:
    OptionFields(const StepOptions &options, const QString &ranges, const QString &scope = {});

    StepOptions options() const;

    QCheckBox *countDown, *scopeTrace;

private:
    widgets::RadioGroup *m_range;
    QCheckBox *m_keepTime, *m_keepCounts;
};

bool editStepOptions(QWidget *parent, TStepInfo &step);
std::optional<QString> editPulseOptions(QWidget *parent, const QString &options); // "4NNN"

} // namespace editor
