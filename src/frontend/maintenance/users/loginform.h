#pragma once

#include <QString>

#include <optional>

namespace frontend {

struct Login {
    QString name;
    QString password;
};

// Shows `LoginForm`, empty, and waits. Nothing after Cancel.
std::optional<Login> askLogin(const QString &title = "Login");

} // namespace frontend
