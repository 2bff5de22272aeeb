// How libjpeg reports errors: by a jump, so nothing with a destructor may live in a function that uses it.
#pragma once

#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

#include <csetjmp>

namespace host {

struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf back;

    JpegErrors()
    {
        jpeg_std_error(this);
        output_message = [](j_common_ptr) {};
        emit_message = [](j_common_ptr read, int) { // only the warning of missing dots matters
            if (read->err->msg_code == JWRN_HIT_MARKER) read->err->error_exit(read);
        };
        error_exit = [](j_common_ptr failed) { std::longjmp(static_cast<JpegErrors*>(failed->err)->back, 1); };
    }
};

}
