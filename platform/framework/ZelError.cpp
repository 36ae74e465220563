#include "platform/framework/ZelError.h"

void ZelError::SetParameters(int count, const char* first, const char* second)
{
    m_texts.assign({first ? first : "", second ? second : ""});
    m_texts.resize(count > 0 && count < 2 ? 1 : m_texts.size());
}

void ZelError::SetParameters(int count, int first, int second)
{
    m_numbers.assign({first, second});
    m_numbers.resize(count > 0 && count < 2 ? 1 : m_numbers.size());
}

void ZelError::Setup(const char* file, int line)
{
    m_file = file;
    m_line = line;
}

void ZelError::GetErrorTable(unsigned int* count, const ZelErrDsc** table) const
{
    *count = 0;
    *table = nullptr;
}

const char* ZelError::GetMessageText(int variant) const
{
    unsigned int count = 0;
    const ZelErrDsc* table = nullptr;
    GetErrorTable(&count, &table);
    m_message.clear();
    for (unsigned int i = 0; i < count; ++i)
        if (table[i].id == m_id) m_message = variant == 0 ? table[i].message : table[i].diagnostic;

    for (size_t at = 0; (at = m_message.find('%', at)) != std::string::npos;) {
        const bool isNumber = m_message[at + 1] == 'i';
        const size_t digit = at + (isNumber ? 2 : 1);
        const size_t index = digit < m_message.size() ? size_t(m_message[digit] - '1') : size_t(-1);
        std::string value;
        if (isNumber && index < m_numbers.size())
            value = std::to_string(m_numbers[index]);
        else if (!isNumber && index < m_texts.size())
            value = m_texts[index];
        else {
            ++at; // no parameter of ours
            continue;
        }
        m_message.replace(at, digit + 1 - at, value);
        at += value.size();
    }
    return m_message.c_str();
}
