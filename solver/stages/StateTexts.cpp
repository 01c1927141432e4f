#include "StaticSolveInterface.h"

#include <cstring>

namespace {

// Callers compare these texts, so their spelling stays.
constexpr struct {
    int code;
    const char* text;
} StateTexts[] = {
    {0, "state_id=0, Solve Class Pointer Error!"},
    {1, "state_id=1, No rover station data!"},
    {2, "state_id=2, No base station data!"},
    {3, "state_id=3, No ephemeris data!"},
    {10, "state_id=10, No SD data in period split!"},
    {11, "state_id=11, No SD data in period split!"},
    {12, "state_id=12, Date period split success!"},
    {13, "state_id=13, Data preprocess no reference satllite!"},
    {14, "state_id=14, Data preprocess success!"},
    {20, "state_id=20, Three different solve fail!"},
    {21, "state_id=21, Three different solve success!"},
    {30, "state_id=30, Lw float solve fail!"},
    {31, "state_id=31, Lw float solve success!"},
    {32, "state_id=32, Lc float solve fail!"},
    {33, "state_id=33, Lc float solve success!"},
    {34, "state_id=34, Ln float solve fail!"},
    {35, "state_id=35, Ln float solve success!"},
    {40, "state_id=40, L1 float solve fail!"},
    {41, "state_id=41, L1 float solve success!"},
    {42, "state_id=42, L2 float solve fail!"},
    {43, "state_id=43, L2 float solve success!"},
    {44, "state_id=44, L1L2 float solve fail!"},
    {45, "state_id=45, L1L2 float solve success!"},
    {50, "state_id=50, Solve Lw ambiguity error!"},
    {51, "state_id=51, Solve Lw ambiguity fail!"},
    {52, "state_id=52, Solve Lw ambiguity success!"},
    {53, "state_id=53, Solve Lc ambiguity error!"},
    {54, "state_id=54, Solve Lc ambiguity fail!"},
    {55, "state_id=55, Solve Lc ambiguity success!"},
    {56, "state_id=56, Solve Ln ambiguity error!"},
    {57, "state_id=57, Solve Ln ambiguity fail!"},
    {58, "state_id=58, Solve Ln ambiguity success!"},
    {60, "state_id=60, Solve L1 ambiguity error!"},
    {61, "state_id=61, Solve L1 ambiguity fail!"},
    {62, "state_id=62, Solve L1 ambiguity success!"},
    {63, "state_id=63, Solve L2 ambiguity error!"},
    {64, "state_id=64, Solve L2 ambiguity fail!"},
    {65, "state_id=65, Solve L2 ambiguity success!"},
    {66, "state_id=66, Solve L1L2 ambiguity error!"},
    {67, "state_id=67, Solve L1L2 ambiguity fail!"},
    {68, "state_id=68, Solve L1L2 ambiguity success!"},
    {70, "state_id=70, Get Lw fixed solve fail!"},
    {71, "state_id=71, Get Lw fixed solve success!"},
    {72, "state_id=72, Get Lc fixed solve fail!"},
    {73, "state_id=73, Get Lc fixed solve success!"},
    {74, "state_id=74, Get Ln fixed solve fail!"},
    {75, "state_id=75, Get Ln fixed solve success!"},
    {80, "state_id=80, Get L1 fixed solve fail!"},
    {81, "state_id=81, Get L1 fixed solve success!"},
    {82, "state_id=82, Get L2 fixed solve fail!"},
    {83, "state_id=83, Get L2 fixed solve success!"},
    {84, "state_id=84, Get L1L2 fixed solve fail!"},
    {85, "state_id=85, Get L1L2 fixed solve success!"},
};

} // namespace

char* GetStaticSolveState(int code, char* text)
{
    for (const auto& state : StateTexts) {
        if (text && state.code == code)
            std::strcpy(text, state.text);
    }
    return text;
}
