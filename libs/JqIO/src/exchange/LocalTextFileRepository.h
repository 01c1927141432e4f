#pragma once

#include "FileWriteResult.h"
#include "TextFileRecords.h"

namespace JqIO {

class ITextFileRepository {
public:
    virtual ~ITextFileRepository() = default;
    virtual JqDomain::FileWriteResult Write(const JqDomain::TextFileSaveRequest& request) const = 0;
};

/// Saves the content's bytes as they are, creating the folder. Never throws.
class LocalTextFileRepository final : public ITextFileRepository {
public:
    JqDomain::FileWriteResult Write(const JqDomain::TextFileSaveRequest& request) const override;
};

} // namespace JqIO
