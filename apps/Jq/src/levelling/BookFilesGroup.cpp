#include "levelling/BookFilesGroup.h"

#include "files/SiblingPath.h"
#include "forms/Layouts.h"
#include "forms/PathField.h"

#include <QDir>
#include <QFileInfo>

namespace Jq {

using namespace RoVuzizUi;

BookFilesGroup::BookFilesGroup(Texts texts, QWidget* parent)
    : QGroupBox("数据文件", parent), m_texts(std::move(texts)),
      m_input(new PathField(PathField::OpenFile, m_texts.inputChooser)),
      m_output(new PathField(PathField::SaveFile,
                             {m_texts.outputTitle, "Excel 文件 (*.xlsx)", m_texts.outputKey}))
{
    setLayout(Form({{m_texts.inputLabel, m_input}, {"输出手簿 xlsx:", m_output}}));
    connect(m_input, &PathField::pathChanged, this, &BookFilesGroup::onInputPathChanged);
}

JqDomain::InputOutputPaths BookFilesGroup::paths() const
{
    return {m_input->path().toStdString(), m_output->path().toStdString()};
}

QString BookFilesGroup::missingPathMessage() const
{
    if (m_input->path().isEmpty())
        return m_texts.missingInputMessage;
    return m_output->path().isEmpty() ? "请先指定输出 xlsx 文件路径" : "";
}

void BookFilesGroup::onInputPathChanged(const QString& path)
{
    // Not for a folder: whoever types a path passes through several.
    if (QFileInfo(path).isFile())
        m_output->propose(JqIO::SiblingPath(path, m_texts.outputSuffix));
}

} // namespace Jq
