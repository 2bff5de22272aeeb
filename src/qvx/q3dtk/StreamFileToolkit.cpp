#include "qvx/q3dtk/StreamFileToolkit.h"

#include "qvx/q3dtk/Dispatch.h"
#include "qvx/q3dtk/HandlerFamily.h"
#include "qvx/q3dtk/OpcodeNames.h"

#include <cstdarg>
#include <cstdint>
#include <exception>
#include <new>

#include <sys/stat.h>

#include "qvxcore/Exception.h"
#include "qvxcore/Utf.h"

using namespace q3dtk;

constinit const HandlerFamily* HandlerFamily::first_ = nullptr;

void HandlerFamily::add_all(HandlerTable& table)
{
    for (const HandlerFamily* family = first_; family; family = family->next_)
        family->add_(table);
}

BStreamFileToolkit::BStreamFileToolkit() : default_handler_(std::make_unique<TK_Default>())
{
    HandlerTable table(handlers_);
    HandlerFamily::add_all(table);
    for (int i = 0; i < 256; ++i)
        if (!handlers_[i]) handlers_[i] = std::make_unique<TK_Unavailable>(static_cast<unsigned char>(i));
    current_handler = default_handler_.get();
    exceptions_ = std::uncaught_exceptions();
}

BStreamFileToolkit::~BStreamFileToolkit()
{
    if (saved_.isOpen() && std::uncaught_exceptions() <= exceptions_) BStreamFileToolkit::CloseFile();
}

void BStreamFileToolkit::Restart()
{
    restart();
    external_input_ = nullptr;
    keys_.clear();
    used_indices_ = 0;
    index_of_key_.clear();
    object_place_ = 0;
    open_segments_.clear();
    current_handler = default_handler_.get();
    last_keys.clear();
    pauses_read = next_tag_index = index_base = segment_depth = stream_version = 0;
    target_version = newest_version;
    jpeg_quality = 75;
    header_seen = geometry_attributes_open = false;
    pauses.clear();
    world_bounding.reset();
    if (file_ || saved_.isOpen()) CloseFile();
    file_name_.clear();
    file_table.clear();
    log_.reset();
    log_column_ = opcodes_ = 0;
    CleanUp();
    default_handler_->Reset();
    for (const auto& handler : handlers_)
        handler->Reset();
}

void BStreamFileToolkit::CleanUp() { external_references.clear(); }

TK_Status BStreamFileToolkit::Error(const char* message)
{
    if (log_) {
        log_text("\nTK_Error.  ");
        if (message) log_text(message);
    }
    return TK_Fail;
}

TK_Status BStreamFileToolkit::report(const char* format, ...)
{
    char message[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    return Error(message);
}

void BStreamFileToolkit::set_world_bounding_by_sphere(const float (&center)[3], float radius)
{
    world_bounding = {center[0] - radius, center[1] - radius, center[2] - radius, center[0] + radius,
        center[1] + radius, center[2] + radius};
}

// Keys

void BStreamFileToolkit::append_last_key(std::int64_t key)
{
    try {
        last_keys.push_back(key);
    } catch (const std::bad_alloc&) {
        Error("allocation failure in BStreamFileToolkit::append_last_key");
    }
}

TK_Status BStreamFileToolkit::add_key_index(std::int32_t index, std::int64_t key)
{
    constexpr std::int32_t max = 1 << 28, growth = 4096;
    if (index < 0 || index >= max) return Error("an index is out of range");
    try {
        if (std::size_t(index) >= keys_.size()) keys_.resize(std::max(std::size_t(index) + growth, 2 * keys_.size()));
        KeyEntry& entry = keys_[index];
        if (entry.index == index && entry.key != key) { // the index now belongs to another key
            const auto old = index_of_key_.find(entry.key);
            if (old != index_of_key_.end() && old->second == index) index_of_key_.erase(old);
        }
        index_of_key_.try_emplace(key, index);
        entry.index = index;
        entry.key = key;
    } catch (const std::bad_alloc&) {
        return Error(no_memory);
    }
    used_indices_ = std::max(used_indices_, index + 1);
    return TK_Ok;
}

TK_Status BStreamFileToolkit::key_to_index(std::int64_t key, std::int32_t& index) const
{
    const auto found = index_of_key_.find(key);
    if (found == index_of_key_.end()) return TK_Absent;
    index = found->second;
    return TK_Ok;
}

BStreamFileToolkit::KeyEntry* BStreamFileToolkit::key_entry(std::int64_t index)
{
    return index >= 0 && index < used_indices_ && keys_[index].index == index ? &keys_[index] : nullptr;
}

TK_Status BStreamFileToolkit::add_variant_offset(
    std::int64_t key, int variant, std::int64_t offset, std::int64_t length)
{
    std::int32_t index;
    if (key_to_index(key, index) != TK_Ok) return TK_Absent;
    return add_variant_offset(keys_[index], variant, offset, length);
}

TK_Status BStreamFileToolkit::add_variant_offset(KeyEntry& entry, int variant, std::int64_t offset, std::int64_t length)
{
    if (variant < -1 || variant >= max_variants) return Error("a variant is out of range");
    if (offset < 0 && length < 0) return TK_Ok;
    if (!entry.variants) entry.variants.reset(new (std::nothrow) Variants());
    if (!entry.variants) return Error(no_memory);
    auto& place = entry.variants->places[std::max(variant, 0)];
    if (offset >= 0) place.offset = std::uint32_t(offset);
    if (length >= 0) place.length = std::uint32_t(length);
    return TK_Ok;
}

TK_Status BStreamFileToolkit::Tag(int variant)
{
    if (nesting > 1) return TK_Ok; // last_keys belong to the enclosing object
    for (const std::int64_t key : last_keys) {
        std::int32_t index;
        if (key_to_index(key, index) != TK_Ok) {
            BBaseOpcodeHandler& tag = handler('q');
            if (const TK_Status s = tag.Write(*this); s != TK_Ok) return s;
            tag.Reset();
            index = next_tag_index;
            if (const TK_Status s = add_key_index(index, key); s != TK_Ok) return s;
            ++next_tag_index;
        }
        // Offsets in the compressed part are not stored, because a reader cannot go there.
        if (variant == -1 || object_place_ == 0) continue;
        if (const TK_Status s = add_variant_offset(keys_[index], variant, std::int64_t(object_place_), -1); s != TK_Ok)
            return s;
    }
    return TK_Ok;
}

// Tags and opcodes inside other opcodes are not objects. When a segment is closed, the object is the whole segment,
// which begins where it was opened.
void BStreamFileToolkit::begin_object(unsigned char opcode)
{
    if (nesting > 1 || opcode == 'q') return;
    std::uint64_t place = is_compressing() ? 0 : total();
    if (opcode == '(' || opcode == 's') {
        open_segments_.push_back(place);
    } else if (opcode == ')' && !open_segments_.empty()) {
        place = open_segments_.back();
        open_segments_.pop_back();
    }
    object_place_ = place;
}

// Files

TK_Status BStreamFileToolkit::OpenFile(const char16_t* path, bool write)
{
    return OpenFile(QVXCore::toUtf8(path).c_str(), write);
}

TK_Status BStreamFileToolkit::OpenFile(const char* path, bool write)
{
    if (file_ || saved_.isOpen())
        if (const TK_Status s = CloseFile(); s != TK_Ok) return s;
    if (write ? !saved_.open(path) : !(file_ = File(std::fopen(path, "rbe")))) return Error("file open failure");
    if (file_name_ != path) file_name_ = path;
    return TK_Ok;
}

TK_Status BStreamFileToolkit::CloseFile()
{
    if (saved_.isOpen()) return saved_.close() ? TK_Ok : Error("file close failure");
    if (!file_) return Error("no file open to close");
    return std::fclose(file_.release()) == 0 ? TK_Ok : Error("file close failure");
}

TK_Status BStreamFileToolkit::ReadBytes(void* buffer, std::size_t size, std::size_t& amount)
{
    amount = 0;
    if (external_input_) {
        try {
            // If the file has been truncated, available() can be positive although there is nothing left to read.
            if (external_input_->available() > 0) amount = external_input_->read(buffer, size);
            return amount || size == 0 ? TK_Ok : Error("end of stream");
        } catch (const std::exception&) {
            return Error("QVXException occured - i/o error");
        }
    }
    if (!file_) return Error("no file open for read");
    amount = std::fread(buffer, 1, size, file_.get());
    return amount || size == 0 ? TK_Ok : Error("read past end of file");
}

TK_Status BStreamFileToolkit::WriteBytes(const void* data, std::size_t size)
{
    if (!saved_.isOpen()) return Error("no file open for write");
    return saved_.write(data, size) ? TK_Ok : Error("file write failure");
}

TK_Status BStreamFileToolkit::PositionFile(std::int64_t offset)
{
    if (!saved_.isOpen()) {
        drop_input();
        default_handler_->Reset();
        current_handler = default_handler_.get();
    }
    if (external_input_) {
        try {
            external_input_->seek(offset < 0 ? QVXCore::fromEnd : QVXCore::fromStart, offset);
            return TK_Ok;
        } catch (const std::exception&) {
            return Error("QVXException - i/o error");
        }
    }
    if (saved_.isOpen()) {
        const std::int64_t position = offset < 0 ? std::int64_t(saved_.size()) + offset : offset;
        return position >= 0 && saved_.seek(std::uint64_t(position)) ? TK_Ok : Error("file position failure");
    }
    if (!file_) return Error("no file open to position");
    return fseeko(file_.get(), offset, offset < 0 ? SEEK_END : SEEK_SET) == 0 ? TK_Ok : Error("file position failure");
}

TK_Status BStreamFileToolkit::GetFileSize(std::uint64_t& size)
{
    if (external_input_) {
        try {
            size = external_input_->available();
            return TK_Ok;
        } catch (const std::exception&) {
            return Error("QVXException - i/o error");
        }
    }
    if (saved_.isOpen()) return size = saved_.size(), TK_Ok;
    if (!file_) return Error("no file open to query");
    struct stat status;
    if (fstat(fileno(file_.get()), &status) != 0) return Error("unable to query file");
    size = std::uint64_t(status.st_size);
    return TK_Ok;
}

// The last five bytes are the dictionary's offset and the termination.
TK_Status BStreamFileToolkit::LocateDictionary()
{
    constexpr int tail_size = 5;
    if (!(write_options & has_dictionary)) return Error("file not generated with dictionary");
    if (!file_ && !external_input_) return Error("no open file");
    std::uint64_t size;
    if (const TK_Status s = PositionFile(0); s != TK_Ok) return s;
    if (const TK_Status s = GetFileSize(size); s != TK_Ok) return s;
    if (const TK_Status s = PositionFile(-tail_size); s != TK_Ok) return s;
    unsigned char tail[tail_size];
    std::size_t amount;
    if (const TK_Status s = ReadBytes(tail, tail_size, amount); s != TK_Ok) return s;
    std::uint32_t offset;
    std::memcpy(&offset, tail, sizeof offset);
    if (amount != tail_size || tail[4] != 0 || offset + std::uint64_t(tail_size) > size)
        return Error("file does not end correctly");
    return PositionFile(offset);
}

TK_Status BStreamFileToolkit::LocateEntity(std::int64_t key, int variant)
{
    std::int32_t index;
    if (variant < 0 || variant >= max_variants || key_to_index(key, index) != TK_Ok || !keys_[index].variants)
        return TK_Absent;
    const std::uint32_t offset = keys_[index].variants->places[variant].offset;
    if (offset == 0) return TK_Absent;

    const FilePart* part = nullptr;
    for (const FilePart& candidate : file_table)
        if (candidate.first_index <= index) part = &candidate;
    if (part && part->name != file_name_) {
        const std::string name = part->name;
        index_base = part->first_index;
        if (OpenFile(name.c_str(), false) != TK_Ok) return Error("locate entity cannot select file");
    }
    return PositionFile(offset);
}

// The log

TK_Status BStreamFileToolkit::open_log(const char* path)
{
    log_ = File(std::fopen(path, "we"));
    log_column_ = 0;
    return log_ ? TK_Ok : Error("Log file not open");
}

void BStreamFileToolkit::log_text(std::string_view text)
{
    if (!log_) return;
    std::fwrite(text.data(), 1, text.size(), log_.get());
    std::fflush(log_.get());
    for (const char c : text)
        log_column_ = c == '\n' ? 0 : log_column_ + 1;
}

void BStreamFileToolkit::log_opcode(int sequence, unsigned char opcode)
{
    if (log_column_ != 0) log_text("\n");
    char number[16];
    std::snprintf(number, sizeof number, "%6d: ", sequence);
    if (log_options & log_sequence) log_text(number);
    log_text(OpcodeText(opcode).text);
}
