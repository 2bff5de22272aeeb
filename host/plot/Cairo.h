// Smart pointers for cairo objects.
#pragma once

#include <cairo.h>

#include <memory>

namespace host {

struct CairoRelease {
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_pattern_t* pattern) const { cairo_pattern_destroy(pattern); }
};
template<class T> using CairoPtr = std::unique_ptr<T, CairoRelease>;

}
