// How libjpeg reports errors: by a jump, so nothing with a destructor may live in a function that uses it.
#pragma once

#include <cstdio>

#include <jpeglib.h>

#include <csetjmp>

namespace host {

struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf back;

    JpegErrors()
    {
        jpeg_std_error(this);
        output_message = [](j_common_ptr) {};
        error_exit = [](j_common_ptr failed) { std::longjmp(static_cast<JpegErrors*>(failed->err)->back, 1); };
    }
};

}
