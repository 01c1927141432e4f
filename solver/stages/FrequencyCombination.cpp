#include "stages/FrequencyCombination.h"

#include <span>

namespace mostrane {
namespace {

constexpr double L1 = 1575.42e6, L2 = 1227.60e6, L5 = 1176.45e6;
constexpr double BdsChoices[] = {1561.098e6, 1207.14e6, 1268.52e6}; // B1I, B2I, B3I
constexpr double GalileoChoices[] = {L1, L5, 1207.14e6, 1191.795e6, 1278.75e6};

/// Choices count from 1; an unknown one is the first.
double Chosen(std::span<const double> frequencies, int choice)
{
    return frequencies[choice >= 1 && choice <= std::ssize(frequencies) ? choice - 1 : 0];
}

CarrierPair ChosenPair(std::span<const double> frequencies, int first, int second)
{
    return {Chosen(frequencies, first), Chosen(frequencies, second)};
}

std::pair<double, double> Coefficients(const CarrierPair& carriers, int mode)
{
    switch (mode) {
    case ModeL2:
        return {0, 1};
    case ModeLn:
        return {1, 1};
    case ModeLw:
        return {1, -1};
    case ModeLc: {
        const double squares = Square(carriers.f1) - Square(carriers.f2);
        return {Square(carriers.f1) / squares, -carriers.f1 * carriers.f2 / squares};
    }
    default:
        return {1, 0};
    }
}

} // namespace

FrequencyTable BuildFrequencyTable(const SolveConfig& config)
{
    FrequencyTable table;
    table[SlotGps] = table[SlotQzss] = {L1, L2};
    table[SlotGlonass] = GlonassCarriers(0);
    table[SlotBds] = ChosenPair(BdsChoices, config.bdsFreq1, config.bdsFreq2);
    table[SlotGalileo] = ChosenPair(GalileoChoices, config.galileoFreq1, config.galileoFreq2);
    table[SlotBds3] = {L1, L5};
    table[SlotBdsSecondGroup] = ChosenPair(BdsChoices, config.bdsFreq1, 3);
    return table;
}

CarrierPair GlonassCarriers(int channel)
{
    return {1602e6 + channel * 0.5625e6, 1246e6 + channel * 0.4375e6};
}

int ReferenceSlotOf(int sat, const SolveConfig& config)
{
    const int slot = SystemSlot(sat);
    const bool secondGroup = slot == SlotBds && config.bdsFreq2 == 2 && BdsPrn(sat) > LastBds2Prn;
    return secondGroup ? SlotBdsSecondGroup : slot;
}

Combination ComputeCombination(const CarrierPair& carriers, int mode)
{
    const auto [a, b] = Coefficients(carriers, mode);
    const double frequency = a * carriers.f1 + b * carriers.f2;
    return {.a = a,
            .b = b,
            .frequency = frequency,
            .wavelength = SpeedOfLight / frequency,
            .ionoFactor = Square(L1) * (a / carriers.f1 + b / carriers.f2) / frequency,
            .firstShare = a * carriers.f1 / frequency};
}

Observable::Observable(const SolveConfig& config, int mode) : m_mode(mode)
{
    const FrequencyTable table = BuildFrequencyTable(config);
    for (int slot = 0; slot < ReferenceSlotCount; ++slot)
        m_bySlot[slot] = ComputeCombination(table[slot], mode);
    for (int sat = 1; sat <= MaxSatellite; ++sat)
        m_slots[sat] = static_cast<std::uint8_t>(ReferenceSlotOf(sat, config));
}

} // namespace mostrane
