#pragma once

#include "ErrorOf.h"
#include "TestFiles.h"
#include "gnss/observations/ObservationFileReader.h"

#include <gtest/gtest.h>

/// The record of an observation file with this name and content.
inline JqDomain::Gnss::ObservationFile ReadObservations(const QString& name,
                                                        const QByteArray& bytes)
{
    const JqTest::TempFolder folder;
    JqDomain::Gnss::ObservationFile record;
    EXPECT_TRUE(JqIO::Gnss::ReadObservationFile(folder.write(name, bytes).toStdString(), record));
    return record;
}

inline std::string ObservationError(const QString& name, const QByteArray& bytes)
{
    return ErrorOf([&] { ReadObservations(name, bytes); });
}
