#include "tests/support/Surroundings.h"

#include "tests/support/TemporaryFolder.h"

#include <clocale>
#include <cstdlib>
#include <stdexcept>

EnvironmentVariable::EnvironmentVariable(const char* name, const char* value) : m_name(name)
{
    if (const char* former = std::getenv(name)) m_former = former;
    value ? setenv(name, value, 1) : unsetenv(name);
}

EnvironmentVariable::~EnvironmentVariable()
{
    m_former ? setenv(m_name.c_str(), m_former->c_str(), 1) : unsetenv(m_name.c_str());
}

CommaLocale::CommaLocale()
{
    // Made on the spot, since hardly a test machine has such a locale installed.
    TemporaryFolder folder;
    std::string source = folder.Write("source", "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \".\"\ngrouping 3;3\n"
                                                "END LC_NUMERIC\n");
    std::string make = "localedef -c --quiet -i " + source + " " + folder / "comma" + " 2>/dev/null";
    EnvironmentVariable path("LOCPATH", folder.Path().c_str());
    int made = std::system(make.c_str()); // 1 for its warnings: what counts is that the locale loads
    if (made == -1 || !std::setlocale(LC_NUMERIC, "comma"))
        throw std::runtime_error("localedef makes no locale: is the package \"locales\" installed?");
}

CommaLocale::~CommaLocale() { std::setlocale(LC_NUMERIC, "C"); }
