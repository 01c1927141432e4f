#include "gnss/imports/CsvNetworkImport.h"

#include "files/CsvFields.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/store/ProjectFields.h"
#include "text/Utf8.h"

#include <QSet>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

using Columns = QMap<QString, int>;

struct Row {
    const Columns& columns;
    QStringList fields;

    QString Cell(const QString& name) const { return ColumnValue(fields, columns, name); }
    std::string Text(const QString& name) const { return Cell(name).toStdString(); }
    double Number(const QString& name) const { return ParseFiniteDouble(Cell(name), name); }
    double Sigma(const QString& name) const { return Cell(name).isEmpty() ? 0 : Number(name); }
    bool Flag(const QString& name) const { return ParseBinaryFlag(Cell(name), name); }
};

Columns ReadHeader(const QStringList& names, NetworkFileKind kind)
{
    Columns columns;
    for (const QString& name : names) {
        Require(!name.isEmpty() && !columns.contains(name), "表头为空或重复");
        columns.insert(name, int(columns.size()));
    }
    const bool baselines = kind == NetworkFileKind::Baselines;
    QStringList known =
        QString(baselines
                    ? "id,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz"
                    : "id,x,y,z,mode,sigma_h,sigma_v,horizontal,vertical,source,precision_source")
            .split(',');
    for (const QString& name : known)
        Require(columns.contains(name), QString("缺少必需列：%1").arg(name));
    if (baselines)
        known << "enabled"
              << "source";
    for (const QString& name : columns.keys())
        Require(known.contains(name), QString("不支持的列：%1").arg(name));
    return columns;
}

Baseline ReadBaseline(const Row& row, const std::string& path, std::uint32_t line)
{
    Baseline baseline;
    baseline.id = row.Text("id");
    baseline.from = row.Text("from");
    baseline.to = row.Text("to");
    baseline.delta = {row.Number("dx"), row.Number("dy"), row.Number("dz")};
    baseline.covariance = {row.Number("cxx"), row.Number("cxy"), row.Number("cxz"),
                           row.Number("cyy"), row.Number("cyz"), row.Number("czz")};
    baseline.enabled = !row.columns.contains("enabled") || row.Flag("enabled");
    baseline.source = row.columns.contains("source") ? row.Text("source") + "；" + path : path;
    baseline.sourceLine = line;
    return baseline;
}

ControlPoint ReadControl(const Row& row, const std::string& path, std::uint32_t line)
{
    ControlPoint control;
    control.id = row.Text("id");
    control.coordinate = {row.Number("x"), row.Number("y"), row.Number("z")};
    control.use = ParseControlPointUse(row.Cell("mode"));
    control.horizontalSigma = row.Sigma("sigma_h");
    control.verticalSigma = row.Sigma("sigma_v");
    control.horizontal = row.Flag("horizontal");
    control.vertical = row.Flag("vertical");
    control.automaticWeight = (control.horizontal && control.horizontalSigma == 0) ||
                              (control.vertical && control.verticalSigma == 0);
    control.precisionSource = row.Text("precision_source");
    control.source = row.Text("source");
    if (!control.source.empty())
        control.source += "；";
    control.source += path + ':' + std::to_string(line);
    return control;
}

class CsvNetworkReader {
public:
    CsvNetworkReader(const std::string& path, NetworkFileKind kind) : m_path(path), m_kind(kind) {}

    void ReadLine(QStringView line, std::uint32_t number)
    {
        if (line.isEmpty())
            return;
        if (line.startsWith('#'))
            ReadMetadata(line.sliced(1));
        else if (m_columns.isEmpty())
            m_columns = ReadHeader(SplitImportCsvLine(line), m_kind);
        else
            ReadRecord({m_columns, SplitImportCsvLine(line)}, number);
    }

    Project Finish()
    {
        Require(!m_project.importedBaselines.empty() || !m_project.controls.empty(),
                "文件没有数据记录");
        Require(m_metadata.contains("frame") && !m_project.epoch.empty(),
                "CSV 必须在表头前声明 #frame 和 #epoch");
        return std::move(m_project);
    }

private:
    void ReadMetadata(QStringView entry)
    {
        Require(m_columns.isEmpty(), "元数据必须位于表头之前");
        const qsizetype equals = entry.indexOf('=');
        Require(equals > 0, "元数据应为 #名称=值");
        const QString name = entry.first(equals).trimmed().toString();
        const QString value = entry.sliced(equals + 1).trimmed().toString();
        Require(!m_metadata.contains(name), QString("元数据重复：%1").arg(name));
        m_metadata << name;
        if (name == u"frame")
            m_project.frame = NormalizeFrameName(value);
        else if (name == u"epoch")
            m_project.epoch = value.toStdString();
        else if (name == u"reference")
            ReadReference(SplitImportCsvLine(value));
        else
            ThrowRuntimeError(QString("未知元数据：%1").arg(name));
    }

    void ReadReference(const QStringList& fields)
    {
        Require(fields.size() == 4 && !fields[0].isEmpty(), "reference 应为 点号,X,Y,Z");
        m_project.hasReference = true;
        m_project.referencePoint = fields[0].toStdString();
        m_project.referenceCoordinate = {ParseFiniteDouble(fields[1], "X"),
                                         ParseFiniteDouble(fields[2], "Y"),
                                         ParseFiniteDouble(fields[3], "Z")};
    }

    void ReadRecord(const Row& row, std::uint32_t number)
    {
        Require(row.fields.size() == m_columns.size(), "本行字段数量与表头不一致");
        if (m_kind == NetworkFileKind::Baselines)
            m_project.importedBaselines.push_back(ReadBaseline(row, m_path, number));
        else
            m_project.controls.push_back(ReadControl(row, m_path, number));
    }

    std::string m_path;
    NetworkFileKind m_kind;
    QSet<QString> m_metadata;
    Columns m_columns; // empty before the header
    Project m_project;
};

} // namespace

Project ImportCsvNetwork(const BaselineText& file, NetworkFileKind kind)
{
    Require(file.IsUtf8(), "文件必须使用有效 UTF-8 编码");
    CsvNetworkReader reader(file.AbsolutePath(), kind);
    std::uint32_t number = 0;
    for (const std::string_view line : SplitBytes(file.Bytes(), '\n'))
        AtLine(++number, [&] { reader.ReadLine(ToQString(line).trimmed(), number); });
    return reader.Finish();
}

} // namespace JqIO::Gnss
