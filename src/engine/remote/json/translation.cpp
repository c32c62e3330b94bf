#include "engine/remote/json/translation.h"

namespace engine::remote::json {

Members outcome(const Value &result)
{
    return {{"Result", result}};
}

Members reportOk(const Answer &)
{
    return okOrFail(true);
}

Members okOrFail(bool isOk)
{
    return outcome(isOk ? "OK" : "Fail");
}

Members outcomeOf(int code, std::initializer_list<Wording> wordings, const char *unknown)
{
    if (const auto found = std::ranges::find(wordings, code, &Wording::code); found != wordings.end())
        return outcome(found->text);
    return code == 0 ? okOrFail(true) : outcome(unknown + QString::number(code));
}

} // namespace engine::remote::json
