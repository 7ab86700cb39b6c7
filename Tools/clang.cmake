# The system's own clang, or the newer one that Tools/prepare installs beside it.
find_program(CMAKE_CXX_COMPILER NAMES clang++-19 clang++ REQUIRED)
