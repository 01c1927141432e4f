#pragma once

#include "FileWriteResult.h"
#include "TextFileRecords.h"

namespace JqIO {

/// Saves the content's bytes as they are, creating the folder. Never throws.
class LocalTextFileRepository {
public:
    static JqDomain::FileWriteResult Write(const JqDomain::TextFileSaveRequest& request);
};

} // namespace JqIO
