/*
 * Takes each profile step in turn and checks it together with its neighbours: the step before it,
 * the step after it and the targets of its voltage ends. ProfileCheck::run collects those targets
 * first, then looks at the file and options, the types, the contents of the neighbours and last
 * the jumps from elsewhere. A code goes to the step at fault, which is often a neighbour. Each
 * chain stops at its first fault, so the user mends a profile step by step. The codes are added to
 * those of the general checks, which therefore have to run first.
 */
#include "platform/files/files.h"
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// An EMLP or AMLP step plays levels from a file. It stands between a pre step and a post step, and each of
// its voltage ends leads to a voltage post step.
namespace editor {
namespace {

// An index from zero, like EndGoto, so it is the step that messages call 127.
constexpr int highestTarget = 126;

// What a neighbour is marked with, in the order in which it is examined.
struct Role {
    float shortestTime; // seconds
    // The constants below fill these by position. A field moved or added here needs the same
    // change in all three, or codes of one kind would land in marks of another.
    ErrorMark type, mode, range, limit, end, secondEnd, time, report, secondReport, interval;
};

// clang-format off
constexpr Role preStep{1, mark::type::PreStepType, mark::mode::PreStep, mark::option::PreStepRange,
    mark::limit::PreStep, mark::end::PreStep, mark::end::PreStepSecond, mark::endValue::PreStep,
    mark::report::PreStep, mark::report::PreStepSecond, mark::reportValue::PreStep};
constexpr Role postStep{2, mark::type::PostStepType, mark::mode::PostStep, mark::option::PostStepRange,
    mark::limit::PostStep, mark::end::PostStep, mark::end::PostStepSecond, mark::endValue::PostStep,
    mark::report::PostStep, mark::report::PostStepSecond, mark::reportValue::PostStep};
constexpr Role voltagePostStep{2, mark::type::VoltagePostStepType, mark::mode::VoltagePostStep,
    mark::option::VoltagePostStepRange, mark::limit::VoltagePostStep, mark::end::VoltagePostStep,
    mark::end::VoltagePostStepSecond, mark::endValue::VoltagePostStep, mark::report::VoltagePostStep,
    mark::report::VoltagePostStepSecond, mark::reportValue::VoltagePostStep};
// clang-format on

// Chains of these end at the first that holds.
bool marks(bool holds, ErrorMark &place, ErrorMark code)
{
    // A place that passes isn't cleared, so it keeps the code of an earlier check.
    if (holds)
        place = code;
    return holds;
}

// Only the option is turned to upper case, so `letter` has to be a capital.
bool is(char option, char letter)
{
    return QChar::fromLatin1(option).toUpper() == QChar::fromLatin1(letter);
}

// Serves one profile step and is used up by a single run. It keeps references into the steps, so
// they must outlive it.
class ProfileCheck
{
public:
    ProfileCheck(CheckedSteps &steps, int index)
        : m_steps(steps),
          m_index(index),
          m_step(steps[index]),
          m_marks(steps.marks(index)),
          m_isAmlp(m_step.StepType == StepKind::Amlp),
          m_after{index + 1}
    {}

    void run()
    {
        // A profile in the first step has no pre step, and everything inside this block reads the
        // step at m_index - 1. Jumps from other steps are still checked.
        if (!marks(m_index == 0, m_marks.TypeErr, mark::type::ProfileFirst)) {
            if (takeTargets()
                && !marks(m_step.Ends[0].EndType != EndKind::Voltage, m_marks.EndTypeErr[0],
                          mark::end::NotVoltage))
                checkOwnFields();
            // An AMLP step may go both ways, so its neighbours may charge or discharge. The types
            // around an EMLP step depend on its direction and are checked in checkOwnFields.
            if (m_isAmlp)
                marksTypes({StepKind::Charge, StepKind::Discharge}, {Oper::AtLeast, Oper::AtMost});
            marksNeighbours([&](int index, const Role &role) { return marksContents(index, role); });
        }
        checkOtherGotos();
    }

private:
    bool takeTargets()
    {
        // The second end of an AMLP step is optional, while an EMLP step has its first end alone
        // looked at. An AMLP step at index 4 whose ends lead to 7 and 9 makes m_after 5, 7, 9.
        const int targets = m_isAmlp && m_step.Ends[1].EndType != EndKind::None ? 2 : 1;
        for (const EndSlot &end : std::span(m_step.Ends).first(size_t(targets))) {
            // Stops before appending, so the later checks don't index the steps with a target out
            // of range. Targets taken before the bad one stay in m_after.
            if (marks(end.EndGoto < 0 || end.EndGoto > highestTarget, m_marks.TypeErr,
                      mark::type::IllegalNumber)
                || marks(end.EndGoto == m_index, m_marks.GotoErr[0], mark::jump::ProfileToItself))
                return false;
            m_after.append(end.EndGoto);
        }
        return true;
    }

    void checkOwnFields()
    {
        // An EMLP file called drive is sought as EMLP\drive.EMLP below TrevikPath. Passing all
        // three strings to one arg() fills them in at once, so a percent sign in the path or name
        // isn't taken for a place to fill.
        const QString path =
            QString("%1\\%2\\%3.%2")
                .arg(systemSettings().TrevikPath, m_isAmlp ? "AMLP" : "EMLP", calledFileName(m_step));
        marks(!platform::fileExists(path), m_marks.ModeValueErr,
              m_isAmlp ? mark::modeValue::NoAmlpFile : mark::modeValue::NoEmlpFile);
        // The code goes to the pre step, since it is that step's GOTO that has to change.
        marks(m_steps[m_index - 1].Ends[0].EndGoto != m_index, m_steps.marks(m_index - 1).GotoErr[0],
              mark::jump::PreStepMissesProfile);
        // EMLP types are looked at only when no option is wrong. EmlpChg asks for charging
        // neighbours and an AtLeast end, the other EMLP type for discharging ones and AtMost.
        if (m_isAmlp)
            marksAmlpOptions();
        else if (const bool charges = m_step.StepType == StepKind::EmlpChg; !marksEmlpOptions())
            marksTypes({charges ? StepKind::Charge : StepKind::Discharge},
                       {charges ? Oper::AtLeast : Oper::AtMost});
    }

    bool marksOption(const QList<int> &indexes, ErrorMark code, const auto &isWrong)
    {
        // Stops at the first wrong step, so the order of `indexes` decides which one is marked.
        return std::ranges::any_of(indexes, [&](int index) {
            return marks(isWrong(m_steps[index]), m_steps.marks(index).OptionErr, code);
        });
    }

    static bool hasAutorange(const TStepInfo &step) { return is(step.Options.StepRange, 'A'); }

    bool marksEmlpOptions()
    {
        using namespace mark::option;
        // Asking the profile alone about autorange is enough here, because marksContents holds the
        // neighbours of an EMLP step to the same range. The pre step is left out of the count down
        // and reset rules but not of the time reset one.
        return marksOption({m_index}, Autorange, hasAutorange)
               || marksOption(QList{m_index} + m_after, CountDown,
                              [](const TStepInfo &step) { return is(step.Options.Option3, 'Y'); })
               || marksOption(QList{m_index, m_index - 1} + m_after, InhibitTimeReset,
                              [](const TStepInfo &step) { return is(step.Options.Option1, 'Y'); })
               || marksOption(m_after, ResetDiffers, [&](const TStepInfo &step) {
                      return step.Options.Option2 != m_step.Options.Option2;
                  });
    }

    bool marksAmlpOptions()
    {
        // The neighbours of an AMLP step may differ from it in range, so each of them is asked
        // about autorange.
        return marksOption(QList{m_index - 1, m_index} + m_after, mark::option::Autorange, hasAutorange)
               || marksOption(m_after, mark::option::InhibitTimeReset, [](const TStepInfo &step) {
                      // Inhibiting the time reset is accepted in a step whose first end counts on
                      // from a value, with the operator Plus.
                      return is(step.Options.Option1, 'Y') && step.Ends[0].EndOp != Oper::Plus;
                  });
    }

    bool marksNeighbours(const std::function<bool(int index, const Role &)> &marksOne)
    {
        // The front of m_after is there from the constructor on. The rest may be empty when
        // takeTargets gave up early, and then no voltage post step is examined.
        return marksOne(m_index - 1, preStep) || marksOne(m_after.front(), postStep)
               || std::ranges::any_of(m_after.mid(1),
                                      [&](int index) { return marksOne(index, voltagePostStep); });
    }

    bool marksTypes(StepKinds types, Opers opers)
    {
        // The profile's own operator is looked at once all its neighbours have the right type.
        return marksNeighbours([&](int index, const Role &role) {
                   return marks(!types.contains(m_steps.type(index)), m_steps.marks(index).TypeErr,
                                role.type);
               })
               || marks(!opers.contains(m_step.Ends[0].EndOp), m_marks.EndOpErr[0],
                        mark::oper::WrongForProfile);
    }

    bool marksContents(int index, const Role &role)
    {
        constexpr float shortestInterval = 0.1f; // seconds, whatever the message says
        const TStepInfo &step = m_steps[index];
        TStepError &at = m_steps.marks(index);
        // The order matters: the end and the report must be known to be StepTime before their
        // values can be read as seconds. A post step of 1.5 s gets its time code, as 2 s are asked
        // for, while a pre step of 1.5 s passes with its 1 s.
        return marks(step.StepMode != ModeKind::Current, at.ModeErr, role.mode)
               || marks(!m_isAmlp && step.Options.StepRange != m_step.Options.StepRange, at.OptionErr,
                        role.range)
               || marks(step.Limits[0].Limit != LimitKind::None, at.LimitTypeErr[0], role.limit)
               || marks(step.Ends[0].EndType != EndKind::StepTime, at.EndTypeErr[0], role.end)
               || marks(step.Ends[1].EndType != EndKind::None, at.EndTypeErr[1], role.secondEnd)
               || marks(step.Ends[0].EndValue.Value < role.shortestTime, at.EndValueErr[0], role.time)
               || marks(step.Reports[0].RptType != ReportKind::StepTime, at.RptTypeErr[0], role.report)
               || marks(step.Reports[1].RptType != ReportKind::None, at.RptTypeErr[1], role.secondReport)
               || marks(step.Reports[0].RptValue.Value < shortestInterval, at.RptValueErr[0], role.interval);
    }

    void checkOtherGotos()
    {
        for (int other = 0; other <= m_steps.last(); ++other) {
            // The pre step has to lead here, and a jump of the profile to itself has a code of its
            // own.
            if (other == m_index - 1 || other == m_index)
                continue;
            const auto &ends = m_steps[other].Ends;
            // Slots after the first empty one aren't looked at, and each step gets one such mark
            // at most.
            for (int slot = 0; slot < endSlots && ends[slot].EndType != EndKind::None; ++slot) {
                if (marks(ends[slot].EndGoto == m_index, m_steps.marks(other).GotoErr[slot],
                          mark::jump::ToProfile))
                    break;
            }
        }
    }

    CheckedSteps &m_steps;
    int m_index;
    const TStepInfo &m_step;
    TStepError &m_marks;
    // Worked out from m_step, so it has to be declared after it: members are initialised in the
    // order of their declaration.
    bool m_isAmlp;
    QList<int> m_after; // the post step, then the voltage post steps
};

} // namespace

void checkLevelProfiles(CheckedSteps &steps)
{
    QString emlpFile; // a procedure has only one
    for (int index = 0; index <= steps.last(); ++index) {
        const bool isEmlp = emlpSteps.contains(steps.type(index));
        if (isEmlp || steps.type(index) == StepKind::Amlp)
            ProfileCheck(steps, index).run();
        // The first EMLP step that names a file sets it for the procedure, and names that differ
        // in case alone count as equal. Coming after run(), the code replaces one for a file that
        // wasn't found.
        if (isEmlp && emlpFile.isEmpty())
            emlpFile = calledFileName(steps[index]);
        else if (isEmlp && emlpFile.compare(calledFileName(steps[index]), Qt::CaseInsensitive) != 0)
            steps.marks(index).ModeValueErr = mark::modeValue::OtherEmlpFile;
    }
}

} // namespace editor
