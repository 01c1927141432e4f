#include "LasExtraBytes.h"

namespace Las {
namespace {

constexpr char DescriptorsUserId[] = "LASF_Spec";
constexpr std::uint16_t DescriptorsRecordId = 4;

using Descriptor = decltype(ExtraField::descriptor);
enum DescriptorField { TypeAt = 2, OptionsAt = 3, NameAt = 4, ScaleAt = 112, OffsetAt = 136 };
enum Option { HasMinimum = 2, HasMaximum = 4, HasScale = 8, HasOffset = 16 };

/// 0 for a type that is not known.
int LengthOf(const Descriptor& descriptor)
{
    // Type 0 is plain bytes, counted by the options; 11 to 30 are pairs and triples of 1 to 10.
    constexpr int lengths[] = {1, 1, 2, 2, 4, 4, 8, 8, 4, 8};
    const int type = descriptor[TypeAt];
    if (type == 0)
        return descriptor[OptionsAt];
    return type > 30 ? 0 : lengths[(type - 1) % 10] * ((type - 1) / 10 + 1);
}

std::pair<double, double> ScaleAndOffset(const Descriptor& descriptor)
{
    const int options = descriptor[TypeAt] == 0 ? 0 : descriptor[OptionsAt];
    return {options & HasScale ? Load<double>(&descriptor[ScaleAt]) : 1,
            options & HasOffset ? Load<double>(&descriptor[OffsetAt]) : 0};
}

std::string UnusedName(const std::vector<ExtraField>& fields, const std::string& wanted)
{
    std::string name = wanted;
    for (auto number = fields.size(); std::ranges::count(fields, name, &ExtraField::name); ++number)
        name = wanted.substr(0, 26) + '_' + std::to_string(number);
    return name;
}

void StoreDescriptors(Header& header, const std::vector<ExtraField>& fields)
{
    VariableRecord described{DescriptorsUserId, DescriptorsRecordId, "Extra bytes", {}};
    header.layout.extraBytes = 0;
    for (ExtraField field : fields) {
        StoreText(&field.descriptor[NameAt], 32, field.name);
        // The range of one file's values doesn't hold for several.
        if (field.descriptor[TypeAt] != 0)
            field.descriptor[OptionsAt] &= ~(HasMinimum | HasMaximum);
        described.data.insert(described.data.end(), field.descriptor.begin(),
                              field.descriptor.end());
        header.layout.extraBytes += field.length;
    }
    std::erase_if(header.records, [](const VariableRecord& record) {
        return record.userId == DescriptorsUserId && record.recordId == DescriptorsRecordId;
    });
    header.records.push_back(std::move(described));
}

} // namespace

bool ExtraField::IsStoredLike(const ExtraField& other) const
{
    return length == other.length && descriptor[TypeAt] == other.descriptor[TypeAt] &&
           ScaleAndOffset(descriptor) == ScaleAndOffset(other.descriptor);
}

std::vector<ExtraField> ExtraFields(const Header& header)
{
    std::vector<ExtraField> fields;
    const int end = header.layout.RecordLength();
    int position = header.layout.format.BaseLength();
    const auto add = [&](const Descriptor& descriptor, const std::string& name) {
        fields.push_back({UnusedName(fields, name), position, LengthOf(descriptor), descriptor});
        position += fields.back().length;
    };

    if (const auto* record = header.FindRecord(DescriptorsUserId, DescriptorsRecordId)) {
        for (std::size_t i = 0; i < record->data.size() / sizeof(Descriptor); ++i) {
            const auto descriptor = Load<Descriptor>(&record->data[i * sizeof(Descriptor)]);
            if (LengthOf(descriptor) == 0 || position + LengthOf(descriptor) > end)
                break;
            add(descriptor, LoadText(&descriptor[NameAt], 32));
        }
    }
    while (position < end) {
        Descriptor plainBytes = {};
        plainBytes[OptionsAt] = std::uint8_t(std::min(end - position, 255));
        add(plainBytes, "undocumented");
    }
    return fields;
}

void AddExtraFields(Header& target, const Header& source)
{
    std::vector<ExtraField> fields = ExtraFields(target);
    for (const ExtraField& field : ExtraFields(source)) {
        const auto known = std::ranges::find(fields, field.name, &ExtraField::name);
        if (known == fields.end())
            fields.push_back(field);
        else if (!known->IsStoredLike(field))
            throw Error("各点云的附加属性定义不同，请用同一软件、同样的设置重新导出：" +
                        field.name);
    }
    if (!fields.empty())
        StoreDescriptors(target, fields);
}

} // namespace Las
