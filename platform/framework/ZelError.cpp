#include "platform/framework/ZelError.h"

#include <algorithm>
#include <cstring>

void ZelError::SetParameters(int count, const char* first, const char* second)
{
    const char* const given[] = {first, second};
    m_texts.clear();
    for (int i = 0; i < std::clamp(count, 0, 2); ++i) m_texts.emplace_back(given[i] ? given[i] : "");
}

void ZelError::SetParameters(int count, int first, int second)
{
    const int given[] = {first, second};
    m_numbers.assign(given, given + std::clamp(count, 0, 2));
}

void ZelError::Setup(const char* file, int line)
{
    if (!file) return; // thrown on: the first place counts
    m_file = file;
    m_line = line;
}

void ZelError::GetErrorTable(unsigned int* count, const ZelErrDsc** table) const
{
    if (count) *count = 0;
    if (table) *table = nullptr;
}

const char* ZelError::GetMessageText(int variant) const
{
    m_message.clear();
    unsigned int count = 0;
    const ZelErrDsc* table = nullptr;
    GetErrorTable(&count, &table);
    const ZelErrDsc* const end = table + count;
    const ZelErrDsc* found = std::find_if(table, end, [this](const ZelErrDsc& row) { return row.id == m_id; });
    const char* text = found == end ? nullptr : variant == 0 ? found->message : found->diagnostic;
    if (!text) return "";

    // One pass, so that a mark inside a parameter stays text.
    while (*text) {
        const bool number = text[0] == '%' && text[1] == 'i';
        const size_t which = text[0] == '%' ? size_t(text[number ? 2 : 1] - '1') : 2;
        if (number && which < m_numbers.size())
            m_message += std::to_string(m_numbers[which]);
        else if (!number && which < m_texts.size())
            m_message += m_texts[which];
        else {
            m_message += *text++;
            continue;
        }
        text += number ? 3 : 2;
    }
    return m_message.c_str();
}
