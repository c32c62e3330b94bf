/*
 * Compares the measured power or resistance of a test's last record with what its step asks for,
 * allowing for the accuracy of the current and voltage ranges. runToleranceChecks() makes a
 * short-lived ToleranceCheck for one record and decides which of its two passes run: limits first,
 * then the step's mode and ends. Both passes come down to CheckToleranceValue(), which turns the
 * asked text into a number, works out the measured value and its tolerance, and appends one
 * finding.
 */
#include "viewer/core/checks/tolerance.h"

#include "formats/datafile/modecodes.h"
#include "formats/datafile/stepvalue.h"

namespace viewer {

using namespace formats;

namespace {

// The 0.02 % as a fraction; it is applied to the full current range and voltage span, not to the
// reading.
constexpr double accuracy = 0.0002;
constexpr int lastReportCode = 100;

enum class Demand { Power, Resistance, PowerAtMost, ResistanceAtLeast };

class ToleranceCheck
{
public:
    ToleranceCheck(const RecordStore &store, const SectionFacts &section, const ToleranceChoice &choice,
                   Findings &findings)
        : m_store(store),
          m_section(section),
          m_choice(choice),
          m_record(store.records.last()),
          m_step(section.step(m_record.StepNum)),
          m_findings(findings)
    {}

    void checkLimits()
    {
        if (m_record.EndCode == endcode::endOfTest)
            noteCompletion();
        // Power goes first: if both reviews are at Limit, only the power limits are compared.
        const bool ofPower = m_choice.power == Review::Limit;
        if (!ofPower && m_choice.resistance != Review::Limit)
            return;
        for (const LimitParamStr &limit : m_step.Limit) {
            if (says(limit.Mode, u""))
                break;
            if (says(limit.Mode, ofPower ? u"Power" : u"Resis"))
                CheckToleranceValue(ofPower ? Demand::PowerAtMost : Demand::ResistanceAtLeast, limit.Value);
        }
    }

    void checkModeAndEnds()
    {
        if (m_choice.power == Review::Mode && says(m_step.Mode, u"Power"))
            return CheckToleranceValue(Demand::Power, m_step.Value);
        if (says(m_step.Mode, u"Resis"))
            return CheckToleranceValue(Demand::Resistance, m_step.Value);
        if (m_record.EndCode == endcode::endOfTest)
            return noteCompletion();
        const bool ofPower = m_choice.power == Review::End;
        if (!ofPower && m_choice.resistance != Review::End)
            return;
        for (const EndParamStr &end : m_step.Ends) {
            if (says(end.SType, u""))
                break;
            if (says(end.SType, ofPower ? u"Power" : u"Resis"))
                CheckToleranceValue(ofPower ? Demand::Power : Demand::Resistance, end.Value);
        }
    }

private:
    quint32 index() const { return quint32(m_store.records.size() - 1); }

    void noteCompletion()
    {
        const Review power = m_choice.power, resistance = m_choice.resistance;
        // Review rises from Off to End. With one of the two Off, max picks the other, so Off and
        // End give End; with both on, min picks the earlier, so Mode and Limit give Mode.
        const bool both = power != Review::Off && resistance != Review::Off;
        m_findings.append({index(), Finding::CheckComplete, resistance != Review::Off,
                           both ? std::min(power, resistance) : std::max(power, resistance)});
    }

    // The value times the root of its squared relative errors, in a form that needs no division by the
    // voltage.
    float MeasurementTolerance(bool ofResistance) const
    {
        const auto &maxima =
            says(m_step.SType, u"Charge") ? m_section.maxima.MaxChgRangeI : m_section.maxima.MaxDisRangeI;
        // The range is a digit character, '1' being the first. Anything below '1' wraps to a huge
        // index, fails the size test and leaves just the voltage error.
        const auto range = size_t(m_step.Range - '1');
        const double currentError = range < maxima.size() ? maxima[range] * accuracy : 0;
        const double voltageError = (m_section.header.MaxV - m_section.header.MinV) * accuracy;
        // Example: a 10 A range and a 5 V span have errors of 0.002 A and 0.001 V. At 2 A and 4 V,
        // that makes the hypotenuse of 0.008 and 0.002, about 0.00825 W.
        const double ofPower = std::hypot(currentError * m_record.Voltage, voltageError * m_record.Current);
        if (!ofResistance)
            return float(ofPower);
        // Dividing by the squared current turns the error of the power into that of the
        // resistance: 0.00825 / 4 is about 0.0021 ohm in the example above.
        return m_record.Current == 0 ? 0 : float(ofPower / (m_record.Current * m_record.Current));
    }

    void CheckToleranceValue(Demand demand, const QString &asked)
    {
        const std::optional<float> target = StepValueToNumber(asked, m_section.header);
        if (!target)
            return;
        const bool ofResistance = demand == Demand::Resistance || demand == Demand::ResistanceAtLeast;
        const auto current = float(m_record.Current), voltage = float(m_record.Voltage);
        const float value = !ofResistance ? current * voltage : current == 0 ? 0 : voltage / current;
        const float tolerance = MeasurementTolerance(ofResistance);
        // The two limits are one-sided. With a target of 100 and a tolerance of 0.5, PowerAtMost
        // accepts 60 and 100.4 but not 101, whereas Power rejects 60 too.
        const bool within = (demand == Demand::PowerAtMost || value >= *target - tolerance)
                            && (demand == Demand::ResistanceAtLeast || value <= *target + tolerance);
        m_findings.append({index(), within ? Finding::WithinTolerance : Finding::OutsideTolerance,
                           ofResistance, Review::Off, *target, tolerance});
    }

    // Held by reference, as the object lives no longer than one call of runToleranceChecks().
    const RecordStore &m_store;
    const SectionFacts &m_section;
    const ToleranceChoice &m_choice;
    const Record &m_record;
    const StepParamStr &m_step;
    Findings &m_findings;
};

} // namespace

void runToleranceChecks(const RecordStore &store, const SectionFacts &section, const ToleranceChoice &choice,
                        Findings &findings)
{
    const Record &record = store.records.last();
    if (record.EndCode == 0 || (choice.power == Review::Off && choice.resistance == Review::Off))
        return;
    ToleranceCheck check(store, section, choice, findings);
    check.checkLimits();
    // Limits are looked at for each nonzero end code, but mode and ends only from the second step
    // on and for end codes above 100.
    if (choice.CheckTolerance && record.StepNum > 1 && record.EndCode > lastReportCode)
        check.checkModeAndEnds();
}

} // namespace viewer
