// The exceptions of the toolkit, which may also throw std::bad_alloc. Throw them with QVX_THROW (Throw.h) and catch
// them by reference.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <string_view>

namespace QVXCore {

// What is known about the cause of an exception.
struct QVXCause {
    int error = 0;          // an errno, 0 when it is not known
    std::string path;       // the file concerned, in UTF-8
    std::string entry = {}; // the entry concerned, if the file is an archive
};

class QVXException : public QVXCoreMemory, public std::exception {
public:
    // The message is copied, and truncated if it is too long. `function` and `file` must be string literals or other
    // static texts.
    QVXException(std::u16string_view message, const char* function, const char16_t* file, std::uint32_t line,
        const QVXCause& cause = {});

    virtual const char16_t* className() const = 0;
    const char16_t* message() const { return message_; }
    const char* function() const { return function_; } // the qualified name of the operation that failed
    const char16_t* file() const { return file_; }
    std::uint32_t line() const { return line_; }
    const QVXCause& cause() const;
    std::u16string explanation() const; // for users: the message and all that is known about the cause
    const char* what() const noexcept override { return what_ ? what_->c_str() : function_; } // explanation() in UTF-8

protected:
    QVXException(const QVXException&) = default;
    QVXException& operator=(const QVXException&) = default;

private:
    char16_t message_[512];
    const char* function_;
    const char16_t* file_;
    std::uint32_t line_;
    std::shared_ptr<const QVXCause> cause_;   // null if nothing is known
    std::shared_ptr<const std::string> what_; // null if there was no memory for it
};

#define QVX_EXCEPTION(Class, Base)                                        \
    class Class : public Base {                                           \
    public:                                                               \
        using Base::Base;                                                 \
        const char16_t* className() const override { return u"" #Class; } \
    }

QVX_EXCEPTION(QVXNotImplementedException, QVXException);  // this object does not offer the operation
QVX_EXCEPTION(QVXInvalidArgumentException, QVXException); // a bad argument
QVX_EXCEPTION(QVXIOException, QVXException);              // a failed read, write, open or store operation
QVX_EXCEPTION(QVXMemoryException, QVXException);          // a failed allocation
QVX_EXCEPTION(QVXOverflowException, QVXException);        // an output buffer that is too small
QVX_EXCEPTION(QVXUnexpectedException, QVXException);      // a condition that should not occur
QVX_EXCEPTION(QVXInvalidTypeException, QVXException);     // an object of the wrong kind
QVX_EXCEPTION(QVXDoesNotExistException, QVXException);    // a missing item
QVX_EXCEPTION(QVXIllegalStateException, QVXException);    // a call in the wrong state
QVX_EXCEPTION(QVXInvalidPasswordException, QVXException); // a wrong package password
QVX_EXCEPTION(QVXTypeMismatchException, QVXException);    // a value of another type than expected
QVX_EXCEPTION(QVXNullPointerException, QVXException);     // a missing object
QVX_EXCEPTION(QVXStringException, QVXException);          // text that cannot be converted
QVX_EXCEPTION(QVXZlibDataException, QVXIOException);      // corrupt compressed data
QVX_EXCEPTION(QVXXMLDuplicateAttributeException, QVXIOException);

#undef QVX_EXCEPTION

}
