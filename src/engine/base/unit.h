#pragma once

#include <stdexcept>

namespace engine {

// A piece of the engine's state, made when the library is attached and gone when it is detached.
// The order stands in each room's subsystem.cpp. The engine has no other state that outlives a call.
class Unit
{
public:
    virtual void load() = 0;
    virtual void unload() = 0;

protected:
    ~Unit() = default;
};

// Declare it `constinit`: nothing may run merely because the library was opened.
template<typename State>
class UnitOf final : public Unit
{
public:
    void load() override
    {
        if (!m_state)
            m_state = new State();
    }

    void unload() override
    {
        delete m_state;
        m_state = nullptr;
    }

    bool isLoaded() const { return m_state; }
    State *operator->() const { return &**this; }

    State &operator*() const
    {
        if (!m_state) [[unlikely]]
            throw std::logic_error("The engine was called while it was not attached.");
        return *m_state;
    }

private:
    State *m_state = nullptr;
};

} // namespace engine
