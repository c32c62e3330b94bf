/*
 * Declares a picker that keeps one day number and shows it in one of two child widgets, a date and
 * time field or a plain text box. Setters that can refuse a value return a Result; the remaining
 * ones store a setting and redraw the field. The limits, the format and the kind live here too,
 * and the field is set up anew from them after a change.
 */
#pragma once

#include "controls/common/members.h"

class QCheckBox;
class QDateTimeEdit;
class QLineEdit;

namespace controls {

// A field for a date or a time of day. Values are day numbers (platform::DateTime), and 0 is no date. There
// is one value: Date, Time and DateTime all read the whole of it, and differ in the part that they write.
class DateTimePickerX : public QWidget, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(double DateTime READ DateTime WRITE SetDateTime)
    Q_PROPERTY(double Date READ Date WRITE SetDate)
    Q_PROPERTY(double Time READ Time WRITE SetTime)
    Q_PROPERTY(double MinDate READ MinDate WRITE SetMinDate)
    Q_PROPERTY(double MaxDate READ MaxDate WRITE SetMaxDate)
    Q_PROPERTY(bool ShowCheckbox READ ShowCheckbox WRITE SetShowCheckbox)
    Q_PROPERTY(bool Checked READ Checked WRITE SetChecked)
    Q_PROPERTY(bool DroppedDown READ DroppedDown)
    Q_PROPERTY(QString Format READ Format WRITE SetFormat)
    Q_PROPERTY(controls::TxDTDateFormat DateFormat READ DateFormat WRITE SetDateFormat)
    Q_PROPERTY(controls::TxDTDateMode DateMode READ DateMode WRITE SetDateMode)
    Q_PROPERTY(controls::TxDateTimeKind Kind READ Kind WRITE SetKind)
    Q_PROPERTY(controls::TxDTCalAlignment CalAlignment MEMBER CalAlignment)
    Q_PROPERTY(bool ParseInput MEMBER ParseInput)

public:
    explicit DateTimePickerX(const QString &name, QWidget *parent = nullptr);

    double DateTime() const { return m_value; }
    // Refused outside the limits, which compare whole days, and before the first day that the
    // field can show.
    Result<void> SetDateTime(double value);
    double Date() const { return m_value; }
    // Keeps the time of day. A result of exactly 0 needs the check box, which it unticks.
    Result<void> SetDate(double value);
    double Time() const { return m_value; }
    // Keeps the day, and does nothing when the time of day is the same.
    Result<void> SetTime(double value);
    double MinDate() const { return m_min; }
    // A value outside the new limit moves onto the limit's day, without OnChange.
    Result<void> SetMinDate(double date);
    double MaxDate() const { return m_max; }
    Result<void> SetMaxDate(double date);

    bool ShowCheckbox() const;
    void SetShowCheckbox(bool show);
    bool Checked() const;
    void SetChecked(bool checked);
    // True from the pop-up's Show event to its Hide event.
    bool DroppedDown() const { return m_droppedDown; }
    QString Format() const { return m_format; }
    void SetFormat(const QString &format);
    TxDTDateFormat DateFormat() const { return m_dateFormat; }
    void SetDateFormat(TxDTDateFormat format);
    TxDTDateMode DateMode() const { return m_dateMode; }
    void SetDateMode(TxDTDateMode mode);
    TxDateTimeKind Kind() const { return m_kind; }
    void SetKind(TxDateTimeKind kind);

    // Read when the calendar opens; dtaRight lines up the right edges.
    TxDTCalAlignment CalAlignment = dtaLeft;
    bool ParseInput = false; // F2 lets the operator type the value as a text

Q_SIGNALS:
    void OnClick();
    void OnCloseUp();
    void OnChange();
    void OnDropDown();
    void OnDblClick();
    void OnKeyPress(short &Key);
    // The handler may change DateAndTime, or set AllowChange to false to turn the text down.
    void OnUserInput(const QString &UserString, double &DateAndTime, bool &AllowChange);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    Result<void> takeNoDate();
    Result<void> setLimits(double min, double max);
    QString displayFormat() const;
    void showValue();
    void takeEditedValue();
    void setTyping(bool typing);
    void takeTypedText();

    QCheckBox *m_checkBox;
    QDateTimeEdit *m_field;
    QLineEdit *m_text;
    double m_value;
    // 0 means no limit, here and in m_max.
    double m_min = 0;
    double m_max = 0;
    bool m_droppedDown = false;
    // While this is empty, Kind and DateFormat choose the format.
    QString m_format;
    TxDTDateFormat m_dateFormat = dfShort;
    TxDTDateMode m_dateMode = dmComboBox;
    TxDateTimeKind m_kind = dtkDate;
};

} // namespace controls
