#pragma once

// Whether this program opens at login. Setting it throws Failure when the system refuses.
class LoginItem {
public:
    virtual ~LoginItem() = default;
    virtual bool enabled() const = 0;
    virtual void set(bool enabled) = 0;
};
