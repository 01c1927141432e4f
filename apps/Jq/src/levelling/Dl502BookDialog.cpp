#include "levelling/Dl502BookDialog.h"

#include "forms/Layouts.h"
#include "levelling/BookFilesGroup.h"
#include "levelling/TriangleHeightWorkflow.h"
#include "text/Utf8.h"

#include <QPushButton>

namespace Jq {
namespace {

using namespace RoVuzizUi;

struct BookTexts {
    const char *title, *inputKey, *outputKey, *outputTitle, *outputSuffix;
    const char *started, *logged, *finished;
};

/// In the order of `Book`.
constexpr BookTexts TextsOfBook[] = {
    {"DL502 往返手簿", "Dl502Bbff/LastInputDir", "Dl502Bbff/LastOutputDir", "输出 Excel 手簿",
     "_DL502往返手簿.xlsx", "开始生成 DL502 往返手簿...", "DL502 往返手簿已生成: %1",
     "DL502 往返手簿已生成：\n%1"},
    {"DL502 往测手簿", "Dl502OneWayBbff/LastInputDir", "Dl502OneWayBbff/LastOutputDir",
     "输出 Excel 往测手簿", "_DL502往测手簿.xlsx", "开始生成 DL502 往测手簿...",
     "DL502 往测手簿已生成: %1", "DL502 往测手簿已生成：\n%1"},
};

BookFilesGroup* MakeFilesGroup(const BookTexts& texts)
{
    return new BookFilesGroup({
        .inputLabel = "DL502 原始数据:",
        .inputChooser = {"DL502 电子水准仪数据文件", "所有文件 (*.*)", texts.inputKey},
        .missingInputMessage = "请先选择 DL502 原始数据文件",
        .outputTitle = texts.outputTitle,
        .outputKey = texts.outputKey,
        .outputSuffix = texts.outputSuffix,
    });
}

} // namespace

Dl502BookDialog::Dl502BookDialog(Book book, QWidget* parent)
    : FileToolDialog(parent), m_book(book), m_files(MakeFilesGroup(TextsOfBook[book]))
{
    setWindowTitle(TextsOfBook[book].title);
    auto* compute = new QPushButton("生成手簿");
    setBody(Column({m_files, Stretch()}), compute);
    resize(480, 140);
    connect(compute, &QPushButton::clicked, this, &Dl502BookDialog::onCompute);
}

template <class Result>
void Dl502BookDialog::showResult(const Result& result)
{
    if (!result.success)
        return showError(ToQString(result.message));
    const QString path = ToQString(result.outputPath);
    emit logInfo(QString(TextsOfBook[m_book].logged).arg(path));
    if (result.warnings.empty())
        emit logInfo(ToQString(result.message));
    else
        emit logError(ToQString(result.message));
    QString text = QString(TextsOfBook[m_book].finished).arg(path);
    for (const std::string& warning : result.warnings)
        text += "\n\n注意：" + ToQString(warning);
    finish(path, text);
}

void Dl502BookDialog::onCompute()
{
    if (const QString missing = m_files->missingPathMessage(); !missing.isEmpty())
        return showError(missing);
    if (!mayReplace(m_files->paths().outputPath))
        return;
    emit logInfo(TextsOfBook[m_book].started);
    using Workflow = JqWorkflow::TriangleHeightWorkflow;
    if (m_book == RoundTrip)
        showResult(Workflow::CreateRoundTripBook(m_files->paths()));
    else
        showResult(Workflow::CreateOneWayBook(m_files->paths()));
}

} // namespace Jq
