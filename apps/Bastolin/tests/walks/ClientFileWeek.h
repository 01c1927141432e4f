#pragma once

#include "Accusations.h"

namespace JqTest {

/// The client gives his own T47 file, and the X, Y and H of some marks. Receivers alone say where
/// the network lies, unless a mark has been measured, too.
struct ClientFileWeek : private Draws {
    using FileHeights = SurveyedGround::FileHeights;

    explicit ClientFileWeek(unsigned number) : Draws(number), m_base(number)
    {
        placeNetwork();
        chooseMarks();
        chooseWay();
    }

    SurveyedGround ground() const
    {
        ClientSystem client = m_base.client;
        if (m_base.isBent) // which no file knows
            client.undulation = ClientSystem::GentleUndulation;
        SurveyedGround surveyed(m_base.site, m_base.network, client);
        surveyed.observeAnotherDay();
        surveyed.receiverOffset = receiverOffset;
        surveyed.parameterError = parameterError;
        return surveyed;
    }

    SurveyedGround::Triple receiverOffset;
    std::complex<double> parameterError;
    FileHeights heights = FileHeights::Constant;
    double reach = 10; // of the marks to which the file was fitted, in km
    std::vector<KnownPointsWeek::Known> marks;
    std::vector<std::string> measured; // by RTK
    /// The baselines come without positions, and a telephone gives that of one point.
    bool isByTelephone = false;
    enum { First, AfterFree, Last } fileComes = First;
    bool measuresFirst = false;
    struct Command {
        const char* name;
        bool isReopened; // before it
    };
    std::vector<Command> commands;

private:
    void placeNetwork()
    {
        receiverOffset = {between(-3, 3), between(-3, 3), between(-5, 5)};
        if (pick(6) > 0)
            parameterError = {between(-0.005, 0.005), between(-0.005, 0.005)};
        heights = any(std::array{FileHeights::None, FileHeights::Constant, FileHeights::Constant,
                                 FileHeights::Plane, FileHeights::Plane});
        reach = any(std::array{3., 10., 20.});
    }
    void chooseMarks()
    {
        std::vector<std::string> names;
        for (int i = 0; i < m_base.network.rows * m_base.network.columns; ++i)
            names.push_back(SimulatedNetwork::Name(i));
        std::ranges::shuffle(names, m_random);
        const int count = 1 + pick(8), kind = pick(8);
        for (int i = 0; i < count; ++i)
            marks.push_back({.name = names[std::size_t(i)],
                             .plane = kind > 0 || i == 0 || pick(2) > 0,
                             .height = kind != 1 || pick(2) > 0});
        const int others = pick(3) > 0 ? 0 : 1 + pick(3);
        for (int i = 0; i < others; ++i) // marks or other points
            measured.push_back(names[std::size_t(pick(int(names.size())))]);
        measuresFirst = pick(2) > 0;
    }
    void chooseWay()
    {
        fileComes = any(std::array{First, First, AfterFree, Last});
        const int count = 1 + pick(4);
        for (int i = 0; i < count; ++i)
            commands.push_back(
                {any(std::array{"gnssPlanarRigidAdjustment", "gnssPlanarRigidAdjustment",
                                "gnssSpatialRigidAdjustment", "gnssWeightedAdjustment",
                                "gnssFreeAdjustment"}),
                 pick(4) == 0});
        const auto isWhole = [](const auto& mark) { return mark.plane && mark.height; };
        isByTelephone = marks.size() > 1 && std::ranges::all_of(marks, isWhole) && pick(8) == 0;
        if (isByTelephone) {
            measured = {"P2"};
            measuresFirst = true;
        }
    }

    const KnownPointsWeek m_base;
};

} // namespace JqTest
