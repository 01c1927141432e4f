#pragma once

#include "gnss/ScriptedWorker.h"
#include "gnss/TaskProject.h"

#include <QJsonArray>
#include <QTime>

namespace JqTest {

/// A scripted worker that answers with the trajectory of a drone standing at `SitePosition`, five
/// epochs a second from 2024-04-28 00:01:40 on.
class ScriptedTrajectoryWorker : public ScriptedWorker {
public:
    explicit ScriptedTrajectoryWorker(int epochs)
    {
        const QJsonArray position{SitePosition[0], SitePosition[1], SitePosition[2]};
        prepare("result.json", {{"success", true},
                                {"message", "完成"},
                                {"engine", "Scripted 1"},
                                {"status", "Fixed"},
                                {"delta", QJsonArray{10, -20, 30}},
                                {"covariance", QJsonArray{4e-6, 1e-6, 0, 9e-6, 0, 4e-6}},
                                {"reference", position},
                                {"fixedEpochs", epochs},
                                {"solutionEpochs", epochs}});
        QByteArray trajectory;
        for (int epoch = 0; epoch < epochs; ++epoch)
            trajectory += QTime(0, 1, 40)
                              .addMSecs(200 * epoch)
                              .toString("'2024/04/28 'HH:mm:ss.zzz")
                              .toUtf8() +
                          QString::asprintf(" %.4f %.4f %.4f 1 12\n", SitePosition[0],
                                            SitePosition[1], SitePosition[2])
                              .toUtf8();
        prepareBytes("trajectory.pos", trajectory);
    }
};

} // namespace JqTest
