// A growable array for the data of a stream. It uses realloc, which can often enlarge a long array without copying it,
// and returns false instead of throwing when memory runs out.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>

// Owns the values of an array or the bytes of a text. Zeros follow the last value, so a text is terminated in any
// encoding.
template<class T> class BArray {
    static_assert(std::is_trivially_copyable_v<T>, "records with owners of their own go into a std::vector");

public:
    BArray() = default;
    BArray(BArray&& other) noexcept { *this = std::move(other); }
    BArray& operator=(BArray&& other) noexcept
    {
        std::swap(data_, other.data_);
        std::swap(size_, other.size_);
        std::swap(capacity_, other.capacity_);
        return *this;
    }
    ~BArray() { std::free(data_); }

    T* data() { return data_; }
    T* begin() { return data_; }
    T* end() { return data_ + size_; }
    T& operator[](std::size_t i) { return data_[i]; }
    const T* data() const { return data_; }
    const T* begin() const { return data_; }
    const T* end() const { return data_ + size_; }
    const T& operator[](std::size_t i) const { return data_[i]; }
    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }

    // A string_view for characters, a span for numbers.
    using View = std::conditional_t<sizeof(T) < 4, std::basic_string_view<T>, std::span<const T>>;
    View view() const { return {data_, size_}; }
    const T* c_str() const { return data_ ? data_ : &nothing; }

    [[nodiscard]] bool reserve(std::size_t n)
    {
        if (data_ && n <= capacity_) return true;
        void* const data = n < PTRDIFF_MAX / sizeof(T) ? std::realloc(data_, n * sizeof(T) + zeros) : nullptr;
        if (!data) return false;
        data_ = static_cast<T*>(data);
        capacity_ = n;
        return true;
    }
    // Sets the size after values were stored directly in reserved memory.
    void set_size(std::size_t n)
    {
        size_ = n;
        std::memset(static_cast<void*>(data_ + n), 0, zeros);
    }
    // New elements are zero.
    [[nodiscard]] bool resize(std::size_t n)
    {
        if (!reserve(n)) return false;
        if (n > size_) std::memset(static_cast<void*>(data_ + size_), 0, (n - size_) * sizeof(T));
        set_size(n);
        return true;
    }
    [[nodiscard]] bool append(const T* values, std::size_t n)
    {
        if (!data_ || n > capacity_ - size_)
            if (!reserve(std::max(size_ + n, 2 * capacity_))) return false;
        if (n) std::memcpy(data_ + size_, values, n * sizeof(T));
        set_size(size_ + n);
        return true;
    }
    [[nodiscard]] bool assign(View values) // they may be part of this array
    {
        if (!reserve(values.size())) return false;
        if (!values.empty()) std::memmove(static_cast<void*>(data_), values.data(), values.size() * sizeof(T));
        set_size(values.size());
        return true;
    }
    void clear()
    {
        if (data_) set_size(0);
    }

private:
    static constexpr std::size_t zeros = 4;
    static constexpr T nothing{};

    T* data_ = nullptr;
    std::size_t size_ = 0, capacity_ = 0;
};

namespace q3dtk {

// The codecs work on unsigned bytes.
inline std::span<std::uint8_t> bytes_of(BArray<char>& array)
{
    return {reinterpret_cast<std::uint8_t*>(array.data()), array.size()};
}
inline std::span<const std::uint8_t> bytes_of(const BArray<char>& array)
{
    return {reinterpret_cast<const std::uint8_t*>(array.data()), array.size()};
}

// Throws when memory runs out.
template<class T> void resize(BArray<T>& array, std::size_t n)
{
    if (!array.resize(n)) throw std::bad_alloc();
}

}

// The values of an array field. They belong to a BArray, which grows while they are read, or are memory of a fixed
// size.
template<class T> struct BValues {
    BValues(BArray<T>& array) : data(array.data()), size(std::int64_t(array.size())), owner(&array) {}
    BValues(T* fixed, std::int64_t n) : data(fixed), size(n) {}
    // Accepts signed and unsigned arrays alike.
    template<class Same, std::size_t N> BValues(Same (&fixed)[N]) : data(reinterpret_cast<T*>(fixed)), size(N)
    {
        static_assert(sizeof(Same) == sizeof(T) && std::is_integral_v<Same> == std::is_integral_v<T>);
    }

    T* data;
    std::int64_t size;
    BArray<T>* owner = nullptr;
};
