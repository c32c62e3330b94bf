#include "engine/devices/fra/analyzerwindow.h"

#include "engine/devices/fra/datapoint.h"
#include "platform/texts/numbers.h"
#include "records/devices/fra.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QTime>

namespace engine::devices::fra {

using namespace widgets;
using platform::formatMask;

QLineEdit *addReading(Form &form, const QString &name, const QString &label)
{
    return form.add(label, readOnlyField(name));
}

QString clockText(double seconds)
{
    constexpr double secondsPerDay = 86400;
    const int ofDay = platform::roundTo<int>(std::floor(std::fmod(seconds, secondsPerDay))).value_or(0);
    return QTime(0, 0).addSecs(ofDay).toString(u"hh:mm:ss");
}

PointFields::PointFields(Form &form, bool captionsHaveUnits)
{
    const auto add = [&](const char *name, const QString &caption, const char *unit) {
        return addReading(form, name, captionsHaveUnits ? caption + " (" + unit + ')' : caption);
    };
    FreqEdit = add("FreqEdit", "Frequency", "Hz");
    ZrEdit = add("ZrEdit", "Z real", "Ohm");
    ZiEdit = add("ZiEdit", "Z imag", "Ohm");
    MagEdit = add("MagEdit", "Z mag", "Ohm");
    PhaseEdit = add("PhaseEdit", "Z phase", "Deg");
    ACVEdit = add("ACVEdit", "AC amplitude", "mV");
    ACIEdit = add("ACIEdit", "AC current", "mA");
    ZrEdit->setMinimumWidth(ZrEdit->fontMetrics().horizontalAdvance(" -10000.000000 Ohm "));
}

void PointFields::show(const records::TFRADataPoint &point, QStringView frequencyMask)
{
    const auto ohms = [](double value) { return formatMask(u"0.000000", value) + " Ohm"; };
    showFrequency(point.FRAFreq, frequencyMask);
    ZrEdit->setText(ohms(point.fZreal));
    ZiEdit->setText(ohms(point.fZImag));
    MagEdit->setText(ohms(Magnitude(point.fZImag, point.fZreal)));
    PhaseEdit->setText(formatMask(u"0.00", PhaseDeg(point.fZImag, point.fZreal)));
    ACVEdit->setText(formatMask(u"0.00", point.fVoltMag * 1000.0) + " mV");
    ACIEdit->setText(formatMask(u"0.00", point.fCurrMag * 1000.0) + " mA");
}

void PointFields::showFrequency(double hertz, QStringView mask)
{
    FreqEdit->setText(formatMask(mask, hertz) + " Hz");
}

void PointFields::clear()
{
    for (QLineEdit *box : {FreqEdit, ZrEdit, ZiEdit, MagEdit, PhaseEdit, ACVEdit, ACIEdit})
        box->clear();
}

AnalyzerWindow::AnalyzerWindow(const QString &name, const QString &title)
    : Dialog(name, title), m_lamps{label("CommShape1", "\u25CF"), label("CommShape2", "\u25CF")}
{
    constexpr int commentCharacters = 64, lampPoints = 18;
    setAttribute(Qt::WA_ShowWithoutActivating); // it comes up with every measurement
    auto *setup = new Form;
    IRangeEdit = addReading(*setup, "IRangeEdit", "Current range");
    ACVCmdEdit = addReading(*setup, "ACVCmdEdit", "AC V commanded");
    VSenseGainEdit = addReading(*setup, "VSenseGainEdit", "V sense gain");
    addReading(*setup, "MuxChanEdit", "Mux channel");

    auto *general = new Form;
    StateEdit = addReading(*general, "StateEdit", "State");
    TestTimeEdit = addReading(*general, "TestTimeEdit", "Test time");
    OCPEdit = addReading(*general, "OCPEdit", "Device voltage");
    StepTimeEdit = addReading(*general, "StepTimeEdit", "Step time");
    CurrentEdit = addReading(*general, "CurrentEdit", "Current");
    CommentEdit = addReading(*general, "CommentEdit", "Comments");
    CommentEdit->setMinimumWidth(commentCharacters * fontMetrics().averageCharWidth());
    general->add("Comm. status", row({m_lamps[0], m_lamps[1], stretch}));

    auto *values = new Form;
    point.emplace(*values);
    Form::alignFields({setup, general});
    add(row({column({group("Setup", setup), group("General data", general)}),
             group("Data point", column({values, stretch}))}));
    for (QLabel *lamp : m_lamps)
        setEmphasis(*lamp, lampPoints);
    blink(false);
}

void AnalyzerWindow::showState(const QString &text, const QColor &ground)
{
    StateEdit->setText(text);
    StateEdit->setPalette(CommentEdit->palette());
    if (ground.isValid())
        setColors(*StateEdit, Qt::black, ground);
}

void AnalyzerWindow::blink(bool hasReplies)
{
    m_litLamp = 1 - m_litLamp;
    setColors(*m_lamps[m_litLamp], hasReplies ? Qt::green : Qt::red);
    setColors(*m_lamps[1 - m_litLamp], Qt::red);
}

} // namespace engine::devices::fra
