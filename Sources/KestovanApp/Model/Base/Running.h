#pragma once

// Sets a flag for as long as something runs, however it ends.
class Running {
public:
    explicit Running(bool &flag) : m_flag(flag) { m_flag = true; }
    ~Running() { m_flag = false; }
    Running(const Running &) = delete;

private:
    bool &m_flag;
};
