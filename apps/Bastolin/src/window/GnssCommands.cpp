#include "window/GnssCommands.h"

namespace DuVazuVa {

std::span<const GnssCommand> GnssCommands()
{
    using enum CommandNeed;
    // clang-format off
    static constexpr GnssCommand commands[] = {
        {"工程", "工程文件", "gnssNewProject", "新建工程", "new", Idle, "创建一个空的控制网工程"},
        {"工程", "工程文件", "gnssOpenProject", "打开工程", "open", Idle, "打开已有的控制网工程"},
        {"工程", "工程文件", "gnssSaveProject", "保存工程", "save", Project, "保存当前工程"},
        {"工程", "工程文件", "gnssSaveProjectAs", "另存为", "save-as", Project, "以新的文件名保存当前工程"},
        {"工程", "属性", "gnssExampleData", "示例与模板", "template", Idle, "生成示例数据和导入模板"},
        {"工程", "属性", "gnssProjectSettings", "工程设置", "settings", Project, "工程名称、测量规范和控制等级"},
        {"工程", "属性", "gnssCoordinateSettings", "坐标系统", "coordinate-system", Project, "椭球、投影和转换参数"},

        {"GNSS", "导入", "gnssImportObservations", "导入观测数据", "import-observations", Project, "导入接收机的观测文件"},
        {"GNSS", "导入", "gnssImportBaselines", "导入基线", "import-baselines", Project, "导入已解算的基线向量"},
        {"GNSS", "导入", "gnssImportControlPoints", "导入控制点", "import-controls", Project,
         "支持 XLSX、CSV、TXT；四列为点号、纬度B、经度L、大地高h，七列再包含北坐标X、东坐标Y、高程H。四列导入的目标坐标留空。经纬度支持十进制度和度分秒，兼容原地心 XYZ CSV。"},
        {"GNSS", "基线", "gnssProcessAllBaselines", "处理全部基线", "process-all", EnabledTask, "解算全部未停用的基线"},
        {"GNSS", "基线", "gnssProcessSelectedBaselines", "处理选中基线", "process-selected", SelectedTask, "解算在基线表或网图中选中的基线"},
        {"GNSS", "基线", "gnssBaselineProcessingSettings", "基线处理设置", "process-settings", Project, "设置基线解算的参数"},
        {"GNSS", "三维约束平差", "gnssFreeAdjustment", "自由网", "free", Project, "不加控制点约束的三维平差"},
        {"GNSS", "三维约束平差", "gnssWeightedAdjustment", "带权约束", "weighted", Project, "控制点按各自的精度参与三维平差"},
        {"GNSS", "三维约束平差", "gnssSpatialRigidAdjustment", "刚性约束", "fixed", Project, "固定控制点的三维坐标进行平差"},
        {"GNSS", "三维约束平差", "gnssSevenParameters", "七参转换", "compare", Project, "用七参数把自由网成果转换到控制点上并对比"},
        {"GNSS", "二维约束平差", "gnssPlanarRigidAdjustment", "刚性约束", "fixed-plane", Project, "固定控制点的目标平面坐标进行平差"},
        {"GNSS", "二维约束平差", "gnssParameterConversion", "参数转换", "parameter-conversion", Project, "用共同点把自由网成果转换到目标坐标系"},
        {"GNSS", "二维约束平差", "gnssShowPlanes", "一点一方向", "planes", Project, "按投影面分段，固定一点和一个方向计算坐标"},
        {"GNSS", "导出", "gnssExportAdjustmentReport", "平差报告", "report", AnyResult, "导出当前成果的平差报告"},
        {"GNSS", "导出", "gnssExportStationCoordinates", "站点坐标", "export-stations", StationRows, "导出站点坐标表"},
        {"GNSS", "导出", "gnssExportPpkPoints", "PPK记录点", "export-ppk", PpkRows, "导出 PPK 记录点坐标表"},

        {"大疆无人机", "数据导入", "gnssDroneImportObservations", "导入观测数据", "import-drone", Project, "导入基站和无人机的观测数据"},
        {"大疆无人机", "轨迹与架次", "gnssDroneFlights", "架次管理", "flights", Project, "为每个架次指定轨迹和照片目录"},
        // While these three are disabled, their tool tips say why.
        {"大疆无人机", "照片成果", "gnssDroneCalculatePhotos", "照片POS计算", "photo-calculate", PhotoInputs, "需要完成基站与动态观测导入，形成可处理的连续轨迹任务"},
        {"大疆无人机", "照片成果", "gnssDroneViewPhotos", "照片POS成果", "photo-results", PhotoResults, "需要已计算的照片成果"},
        {"大疆无人机", "照片成果", "gnssDroneExportPhotos", "导出照片POS", "photo-export", CurrentPhotoResults, "需要当前有效的照片成果"},

        {"视图", "网图", "gnssFitNetwork", "全网显示", "fit", Always, "显示网图并缩放到全网"},
        {"视图", "网图", "gnssShowLog", "操作日志", "log", Always, "显示或隐藏操作日志"},

        {"帮助", "使用说明", "gnssHelp", "使用说明", "help", Always, "从导入数据到导出报告的步骤"},
        {"帮助", "帮助", "gnssCheckUpdate", "检查更新", "update", Always, "检查并安装 Jq 软件套件的最新版本"},
        {"帮助", "帮助", "gnssAboutJq", "关于Jq", "about_jq", Always, "版本信息"},
    };
    // clang-format on
    return commands;
}

} // namespace DuVazuVa
