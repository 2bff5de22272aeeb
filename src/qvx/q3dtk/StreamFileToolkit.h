// Writes and reads one 3D stream: all bytes of all opcode handlers pass through it. It keeps what writers consult and
// what readers build up, the handler of each opcode, and optionally a file and a log. One thread at a time.
#pragma once

#include "qvx/q3dtk/StreamAccumulator.h"

#include <array>
#include <cstdio>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "qvxcore/InputStream.h"
#include "qvxcore/SavedFile.h"

class BBaseOpcodeHandler;

class BStreamFileToolkit : public BStreamAccumulator {
public:
    BStreamFileToolkit();
    virtual ~BStreamFileToolkit();

    // Ready for another stream. Options and bits stay as they are, but target_version and jpeg_quality are the usual ones
    // again. File and log are closed.
    virtual void Restart();

    // The error report: every failure goes through it. It logs the message, which may be null, and answers TK_Fail.
    virtual TK_Status Error(const char* message);
    [[gnu::format(printf, 2, 3)]] TK_Status report(const char* format, ...); // the same with a message made up

    // Settings for writers.
    enum WriteOption : std::uint32_t {
        full_points = 0x4,
        full_normals = 0x8,
        tag_every_object = 0x20,
        plain_dictionary = 0x100,
        no_instancing = 0x200,
        has_dictionary = 0x400,
        code_connectivity = 0x800,
        no_strips = 0x1000,
        global_quantization = 0x4000,
        full_parameters = 0x8000,
    };
    std::uint32_t write_options = 0; // a reader gets those of the stream
    int target_version = q3dtk::newest_version;
    int normal_bits = 10, vertex_bits = 24, parameter_bits = 24, color_bits = 24, index_bits = 8; // for all components
    int jpeg_quality = 75;
    int dictionary_format = 3;
    std::uint32_t dictionary_options = 1;

    // What readers know of their stream.
    enum ReadOption : std::uint32_t { report_missing_execute = 0x1, accept_newer = 0x2 };
    std::uint32_t read_options = 0;
    int stream_version = 0;
    int segment_depth = 0;
    int pauses_met = 0;
    bool geometry_attributes_open = false;
    std::uint32_t dictionary_size = 0, dictionary_offset = 0;

    // Both.
    bool header_seen = false; // written, or executed after reading
    bool ascii_mode = false;  // the text form instead of the binary one
    int tab_level = 0;
    int nesting = 0;                                    // handlers at work, each within the one before
    std::int64_t parts_met = 0;                         // by a reader, within the outermost opcode
    std::vector<std::uint32_t> pauses;                  // where in the stream they stand
    std::optional<std::array<float, 6>> world_bounding; // minimum, then maximum
    void set_world_bounding(const float (&box)[6]) { std::copy_n(box, 6, world_bounding.emplace().begin()); }
    void set_world_bounding_by_sphere(const float (&center)[3], float radius);
    void record_pause(std::uint64_t offset) { pauses.push_back(std::uint32_t(offset)); }

    struct ExternalReference {
        std::string name;
        std::int64_t value;
    };
    std::vector<ExternalReference> external_references; // listed, never opened
    void add_external_reference(std::string name, std::int64_t value)
    {
        external_references.push_back({std::move(name), value});
    }

    // Handlers. Each opcode has one, which stays with the toolkit.
    BBaseOpcodeHandler& handler(unsigned char opcode) { return *handlers_[opcode]; }
    BBaseOpcodeHandler& default_handler() { return *default_handler_; } // reads the next opcode and its handler
    BBaseOpcodeHandler* current_handler = nullptr;                      // the one that a reader calls next

    // Keys name the objects of a caller. A tag gives the last keys the next indices, by which later opcodes name the
    // objects; an index may know where in the file up to eight variants of its object stand.
    static constexpr int most_variants = 8;
    struct Variants {
        struct {
            std::uint32_t offset, length;
        } places[most_variants];
        std::uint32_t flags; // 1: there is a box
        float bounding[6];
    };
    struct KeyEntry {
        std::int32_t index = -1; // its own position when it is in use
        std::int64_t key = -1;
        std::unique_ptr<Variants> variants;
    };
    std::deque<std::int64_t> last_keys; // of the object written or read last; they have no index yet
    int next_tag_index = 0;
    int index_base = 0; // added to each index that a dictionary names

    void append_last_key(std::int64_t key);
    virtual TK_Status Tag(int variant); // the object written last; -1: no variant
    TK_Status add_key_index(std::int32_t index, std::int64_t key);
    TK_Status key_to_index(std::int64_t key, std::int32_t& index) const;
    TK_Status add_variant_offset(std::int64_t key, int variant, std::int64_t offset, std::int64_t length);
    TK_Status add_variant_offset(KeyEntry& entry, int variant, std::int64_t offset, std::int64_t length);
    KeyEntry* key_entry(std::int64_t index); // null when the index is not in use
    const std::vector<KeyEntry>& key_table() const { return keys_; }
    std::int32_t used_indices() const { return used_indices_; } // one past the highest

    void begin_object(unsigned char opcode); // before it is written

    // A file, or for reading a stream in its place. A file written takes the old one's place when it is closed. Who opens
    // another one, restarts the toolkit or ends it without an exception closes it, too; but then nobody hears of a failure.
    virtual TK_Status OpenFile(const char16_t* path, bool write);
    virtual TK_Status OpenFile(const char* path, bool write); // UTF-8
    virtual TK_Status CloseFile();
    virtual TK_Status SetExternalInput(QVXCore::QVXInputStream& input) { return external_input_ = &input, TK_Ok; }
    virtual TK_Status ClearExternalInput() { return external_input_ = nullptr, TK_Ok; }
    virtual TK_Status ReadBytes(void* buffer, std::size_t size, std::size_t& amount);
    virtual TK_Status WriteBytes(const void* data, std::size_t size);
    virtual TK_Status PositionFile(std::int64_t offset); // a negative one counts from the end; input is dropped
    virtual TK_Status GetFileSize(std::uint64_t& size);
    virtual TK_Status LocateDictionary();
    virtual TK_Status LocateEntity(std::int64_t key, int variant);
    const std::string& file_name() const { return file_name_; } // UTF-8; empty when there is none

    // A stream may be spread over several files, each with the indices from its first one on.
    struct FilePart {
        std::string name;
        std::int32_t first_index;
    };
    std::vector<FilePart> file_table;

    // Logging.
    enum LogOption : std::uint32_t { log_always = 0, log_sequence = 0x1, log_keys = 0x2, log_names = 0x4 };
    std::uint32_t log_options = ~0u;
    TK_Status open_log(const char* path); // switches logging on
    bool logs(LogOption option) const { return log_ && (option == log_always || log_options & option); }
    void log_text(std::string_view text);
    void log_opcode(int sequence, unsigned char opcode); // starts its line
    void count_opcode(unsigned char opcode)              // written or read
    {
        ++opcodes_;
        if (log_) log_opcode(opcodes_, opcode);
    }
    int opcodes() const { return opcodes_; }

    virtual void CleanUp();

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    using File = std::unique_ptr<std::FILE, Close>;

    std::unique_ptr<BBaseOpcodeHandler> handlers_[256], default_handler_;

    std::vector<KeyEntry> keys_;
    std::int32_t used_indices_ = 0;
    std::unordered_map<std::int64_t, std::int32_t> index_of_key_; // the first one
    std::uint64_t object_place_ = 0;           // where the object written last begins; 0 inside the compressed part
    std::vector<std::uint64_t> open_segments_; // their places

    File file_;
    QVXCore::SavedFile saved_;
    int exceptions_; // under way when the toolkit was made
    std::string file_name_;
    QVXCore::QVXInputStream* external_input_ = nullptr;

    File log_;
    int log_column_ = 0;
    int opcodes_ = 0;
};

// The tab level of the text form, put back whatever way the scope is left.
struct AsciiIndentGuard {
    explicit AsciiIndentGuard(BStreamFileToolkit& tk) : tk(tk) { ++tk.tab_level; }
    ~AsciiIndentGuard() { --tk.tab_level; }
    BStreamFileToolkit& tk;
};
// For an opcode that another one writes beside itself.
struct AsciiOutdentGuard {
    explicit AsciiOutdentGuard(BStreamFileToolkit& tk) : tk(tk), by(tk.tab_level > 0) { tk.tab_level -= by; }
    ~AsciiOutdentGuard() { tk.tab_level += by; }
    BStreamFileToolkit& tk;
    int by;
};
