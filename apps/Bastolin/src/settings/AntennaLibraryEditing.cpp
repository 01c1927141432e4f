#include "settings/AntennaLibraryEditing.h"

#include "files/Sha256Digest.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/store/AntennaLibraryFile.h"
#include "settings/GnssAntennaManagerDialog.h"
#include "window/DialogWidgets.h"
#include "window/GnssContext.h"
#include "window/GnssSettings.h"

#include <QJsonDocument>

namespace DuVazuVa {

namespace {

/// None while the file is damaged: the manager says so.
std::vector<JqDomain::Gnss::AntennaModel> ReadLibrary()
{
    std::vector<JqDomain::Gnss::AntennaModel> models;
    (void)JqShared::Attempt(nullptr, [&] { models = JqService::Gnss::LoadAntennaLibrary(); });
    return models;
}

/// The setting that this project keeps its heights beside this antenna as it is now.
QString KeepingKey(const GnssStateController& state, const JqDomain::Gnss::AntennaModel& model)
{
    const QJsonDocument numbers(JqIO::Gnss::AntennaToJson(model));
    return "KeptAntennaHeights/" + JqIO::ShortDigest(state.projectPath() + numbers.toJson(), 16);
}

/// `before` is the library that the project's heights followed last.
void OfferCorrectedHeights(GnssContext& context,
                           const std::vector<JqDomain::Gnss::AntennaModel>& before)
{
    GnssStateController& state = context.state;
    for (const auto& [model, fileIds] :
         JqService::Gnss::FindCorrectedAntennas(state.project().files, before, ReadLibrary())) {
        const QString question =
            QString("天线库里 %1 的参数已修改，工程中有 %2 个观测文件的天线高仍按原参数换算。\n"
                    "按新参数重新换算吗？换算后请重新解算这些文件的基线。")
                .arg(ToQString(model.name))
                .arg(fileIds.size());
        if (state.isLocked())
            continue;
        if (AskToProceed(&context.window, "天线参数", question, "重新换算", {}, "保持原天线高"))
            state.finishEdit(state.controller().SetObservationAntennaModel(fileIds, model));
        else
            OpenGnssSettings().setValue(KeepingKey(state, model), true);
    }
}

} // namespace

void EditAntennaLibrary(GnssContext& context)
{
    const auto before = ReadLibrary();
    if (GnssAntennaManagerDialog(&context.window).exec() != QDialog::Accepted)
        return;
    OfferCorrectedHeights(context, before);
    context.state.refresh(); // the editors list the models
}

void CompareWithAntennaLibrary(GnssContext& context)
{
    auto asked = ReadLibrary();
    std::erase_if(asked, [&](const auto& model) {
        return !OpenGnssSettings().contains(KeepingKey(context.state, model));
    });
    OfferCorrectedHeights(context, asked);
}

} // namespace DuVazuVa
