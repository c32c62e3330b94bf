#pragma once

#include "controls/common/formcontrol.h"

class QLineEdit;

namespace controls {

// An edit box that always holds a number: a change that would leave none is undone on the spot.
class FloatEditX : public FormControl
{
    Q_OBJECT
    Q_PROPERTY(double Value READ Value WRITE SetValue)

public:
    explicit FloatEditX(const QString &name, QWidget *parent = nullptr);

    double Value() const; // 0 while it is empty
    void SetValue(double value);

    QLineEdit *const Edit1;

private:
    FloatEditX(const QString &name, QLineEdit *edit, QWidget *parent);
    void Edit1Change(const QString &text);

    QString FSavedText;
    int FSavedSelStart = 0;
};

} // namespace controls
