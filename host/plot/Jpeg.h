// The error handler for libjpeg. It reports errors by longjmp, so a function that uses it must have no local variables
// with destructors.
#pragma once

#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

#include <csetjmp>

namespace host {

struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf back;
    bool isIncomplete = false; // the file that is read lacks pixels

    JpegErrors()
    {
        jpeg_std_error(this);
        output_message = [](j_common_ptr) {};
        emit_message = [](j_common_ptr read, int) { // other warnings are ignored
            if (read->err->msg_code == JWRN_HIT_MARKER) static_cast<JpegErrors*>(read->err)->isIncomplete = true;
        };
        error_exit = [](j_common_ptr failed) { std::longjmp(static_cast<JpegErrors*>(failed->err)->back, 1); };
    }
};

}
