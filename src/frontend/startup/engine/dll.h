#pragma once

#include "engine/api/exports.h"
#include "platform/result.h"

#include <functional>

// The front end's one way to the engine: dll::ChStopDLL(channel, -1, 0). Each export is bound by its name at
// its first call.
namespace frontend::dll {

// Opens the library TvkTest32 and attaches it. Until then, and after detach(), a call throws.
Result<void> attach();
void detach();

// Null when the library has no such export.
void *addressOf(const char *name);
[[noreturn]] void throwMissing(const char *name);
void tellUnavailable(const char *what);

extern bool attached;

template<typename Signature>
class Export;

template<typename Value, typename... Parameters>
class Export<Value(Parameters...)>
{
public:
    using Function = Value(Parameters...);

    constexpr Export(const char *name, Function *fallback = nullptr) : m_name(name), m_fallback(fallback) {}

    Value operator()(Parameters... arguments)
    {
        if (standIn)
            return (*standIn)(arguments...);
        if (!m_function || !attached) [[unlikely]]
            bind();
        return m_function(arguments...);
    }

    // Whether the engine has it.
    bool exists() const { return standIn || addressOf(m_name); }

    const std::function<Function> *standIn = nullptr; // see test::StandIn

private:
    void bind()
    {
        auto *found = reinterpret_cast<Function *>(addressOf(m_name));
        m_function = found ? found : m_fallback;
        if (!m_function)
            throwMissing(m_name);
    }

    const char *m_name;
    Function *m_fallback;
    Function *m_function = nullptr;
};

#define EXPORT(result, name, parameters) inline constinit Export<result parameters> name{#name};
#include "engine/api/exports.def"
#undef EXPORT

#define OPTIONAL(result, name, parameters, answer)                                                           \
    inline constinit Export<result parameters> name{#name, [] parameters -> result { return answer; }};
#define WINDOW(name, parameters, what) OPTIONAL(void, name, parameters, tellUnavailable(what))
#include "frontend/startup/engine/optional.def"
#undef WINDOW
#undef OPTIONAL

} // namespace frontend::dll

namespace frontend {

// Times its scope in one of the engine's profiling slots.
class Profiled
{
public:
    explicit Profiled(int slot) : m_slot(slot) { dll::StartProfileMon(slot); }
    ~Profiled() { dll::EndProfileMon(m_slot); }
    Q_DISABLE_COPY_MOVE(Profiled)

private:
    int m_slot;
};

} // namespace frontend
