// Macros that throw a toolkit exception with its origin: qualified function name, file and line. Functions in an
// unnamed namespace have no name that would help, so they return an error code or throw on behalf of their caller, with
// QVX_THROW_FOR.
#pragma once

#include "qvxcore/Exception.h"

#include <array>
#include <cstddef>
#include <new>
#include <string_view>

namespace QVXCore {

// Extracts the qualified function name from __PRETTY_FUNCTION__, without return type, parameters and template
// arguments.
template<std::size_t N> constexpr std::array<char, N> qualifiedName(const char (&pretty)[N])
{
    std::array<char, N> name{};
    std::size_t length = 0;
    int depth = 0; // of template arguments
    for (std::size_t i = 0; i + 1 < N; ++i) {
        std::string_view rest(pretty + i, N - 1 - i);
        if (depth == 0 && rest.starts_with("operator")) {
            for (char c : rest.substr(0, rest.find('(', rest.starts_with("operator()") ? 10 : 8)))
                name[length++] = c;
            break;
        }
        char c = rest[0];
        if (c == '<')
            ++depth;
        else if (c == '>')
            --depth;
        else if (depth == 0 && c == '(')
            break;
        else if (depth == 0 && (c == ' ' || c == '*' || c == '&'))
            length = 0; // that was the return type
        else if (depth == 0)
            name[length++] = c;
    }
    for (std::size_t i = length; i < N; ++i)
        name[i] = 0;
    return name;
}

// False for functions in an unnamed namespace, which compilers write as {anonymous} or (anonymous namespace).
constexpr bool isOperation(std::string_view name)
{
    return name.find('{') == std::string_view::npos && !name.ends_with("::");
}

// The function on whose behalf a helper throws. Callers pass it like this: helper(QVX_OPERATION, ...)
struct QVXOperation {
    const char* name;
    const char16_t* file;
    std::uint32_t line;
};

}

#define QVX_OPERATION_NAME                                                         \
    static constexpr auto qvxName = ::QVXCore::qualifiedName(__PRETTY_FUNCTION__); \
    static_assert(::QVXCore::isOperation(qvxName.data()), "a helper throws for its caller, with QVX_THROW_FOR")

#define QVX_OPERATION                                                           \
    [] {                                                                        \
        QVX_OPERATION_NAME;                                                     \
        return ::QVXCore::QVXOperation{qvxName.data(), u"" __FILE__, __LINE__}; \
    }()

#define QVX_THROW_FOR(operation, Type, message, ...) \
    throw Type(message, operation.name, operation.file, operation.line __VA_OPT__(, ) __VA_ARGS__)

// A QVXCause may follow the message.
#define QVX_THROW(Type, message, ...)                                                           \
    do {                                                                                        \
        QVX_OPERATION_NAME;                                                                     \
        throw Type(message, qvxName.data(), u"" __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__); \
    } while (false)

// Use this in place of a catch block. It converts std::bad_alloc to QVXMemoryException.
#define QVX_OUT_OF_MEMORY(message) \
    catch (const std::bad_alloc&) { QVX_THROW(::QVXCore::QVXMemoryException, message); }
