#pragma once

#include "formats/procedure/writer.h"
#include "testing/support.h"

namespace test {

// A procedure step, written as the editor would store it.
struct Step : formats::StepParamStr {
    Step(const char *type, const char *mode = "", const char *value = "", char range = '4')
        : StepParamStr{.SType = type, .Mode = mode, .Value = value, .Range = range}
    {}

    Step &limit(const char *mode, const char *value) { return add(Limit.at(m_limits++), {mode, value}); }
    Step &report(const char *type, const char *value) { return add(Report.at(m_reports++), {type, value}); }

    Step &end(const char *type, const char *oper, const char *value, const char *target = "002")
    {
        return add(Ends.at(m_ends++), {type, oper, value, target});
    }

private:
    template<typename Entry>
    Step &add(Entry &place, Entry entry)
    {
        place = std::move(entry);
        return *this;
    }

    int m_limits = 0, m_ends = 0, m_reports = 0;
};

inline Step charge(const char *current, char range = '4')
{
    return {" Charge ", "Current ", current, range};
}

inline Step discharge(const char *current, char range = '4')
{
    return {"Dischrge", "Current ", current, range};
}

inline Step rest()
{
    return {"  Rest  "};
}

inline Step endStep()
{
    return {"  End   "};
}

inline void putProcedure(const QString &path, const QString &description, const std::vector<Step> &steps)
{
    formats::TWriteXMLProcFile writer(path);
    writer.Description = description;
    std::ranges::copy(steps, writer.ProcArrayStr.begin() + 1);
    must(writer.WriteDeactive());
}

} // namespace test
