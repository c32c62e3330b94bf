#pragma once

#include "metrology/ranges.h"
#include "platform/result.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/table.h"

#include <QComboBox>
#include <QLineEdit>

// The controls that this room's windows have in common.
namespace engine::calibration {

// A line of text that is about `characters` wide, and can tell when the operator comes and goes. A menu or a
// message box that borrows the focus is neither.
class Field : public QLineEdit
{
public:
    Field(const QString &name, int characters, const QString &text = {});

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

    std::function<void()> clicked; // also by the space bar, when it is read only
    std::function<void()> entered, left;

private:
    bool event(QEvent *event) override;

    int m_characters;
};

Field *display(const QString &name, int characters, const QString &text = {});
Field *addressField(const QString &name, const QString &address);

widgets::RadioGroup *directionGroup(const QString &name, const QString &title);
metrology::Direction directionOf(const widgets::RadioGroup &group);
// Painted in the direction's colour.
widgets::Cell directedCell(const QString &text, metrology::Direction direction);

QComboBox *rangeList(const std::vector<int> &ranges);
int rangeOf(const QComboBox &list);

} // namespace engine::calibration
