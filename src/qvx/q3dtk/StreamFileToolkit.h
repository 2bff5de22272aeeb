// Writes or reads one 3D stream. All bytes of all opcode handlers pass through this class. It also holds the settings
// for writing, the state that reading builds up, the handler of each opcode, and optionally a file and a log. Not
// thread-safe.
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
    ~BStreamFileToolkit() override;

    // Prepares the toolkit for another stream, and closes the file and the log. Options and numbers of bits are kept,
    // but target_version and jpeg_quality return to their defaults.
    virtual void Restart();

    // Handlers report every failure here. Logs the message, which may be null, and returns TK_Fail.
    TK_Status Error(const char* message) override;
    [[gnu::format(printf, 2, 3)]] TK_Status report(const char* format, ...); // Error with a formatted message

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
    std::uint32_t write_options = 0; // when reading, those of the stream
    int target_version = q3dtk::newest_version;
    // Numbers of bits for all components of a value together.
    int normal_bits = 10, vertex_bits = 24, parameter_bits = 24, color_bits = 24, index_bits = 8;
    int jpeg_quality = 75;
    int dictionary_format = 3;
    std::uint32_t dictionary_options = 1;

    // State of the stream that is being read.
    enum ReadOption : std::uint32_t { report_missing_execute = 0x1, accept_newer = 0x2 };
    std::uint32_t read_options = 0;
    int stream_version = 0;
    int segment_depth = 0;
    int pauses_read = 0;
    bool geometry_attributes_open = false;
    std::uint32_t dictionary_size = 0, dictionary_offset = 0;

    // For writing and reading.
    bool header_seen = false; // written, or executed after reading
    bool ascii_mode = false;  // the text form instead of the binary one
    int tab_level = 0;
    int nesting = 0;                                    // number of handlers that are running inside each other
    std::int64_t parts_read = 0;                        // when reading: parts of the outermost opcode, see max_parts
    std::vector<std::uint32_t> pauses;                  // their offsets in the stream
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

    // Handlers. Each opcode has one, which the toolkit owns.
    BBaseOpcodeHandler& handler(unsigned char opcode) { return *handlers_[opcode]; }
    BBaseOpcodeHandler& default_handler() { return *default_handler_; } // reads an opcode, then calls its handler
    BBaseOpcodeHandler* current_handler = nullptr;                      // the one to call next when reading

    // Callers identify objects by keys, the stream identifies them by indices. Tagging an object gives its key the next
    // index, by which later opcodes refer to it. The table also stores, for each index, where up to eight variants
    // (levels of detail) of the object are in the file.
    static constexpr int max_variants = 8;
    struct Variants {
        struct {
            std::uint32_t offset, length;
        } places[max_variants];
        std::uint32_t flags; // 0x1: bounding is set
        float bounding[6];
    };
    struct KeyEntry {
        std::int32_t index = -1; // equal to its position in the table; -1: not in use
        std::int64_t key = -1;
        std::unique_ptr<Variants> variants;
    };
    std::deque<std::int64_t> last_keys; // of the object written or read last, still to be tagged
    int next_tag_index = 0;
    int index_base = 0; // added to the indices read from a file of file_table

    void append_last_key(std::int64_t key);
    virtual TK_Status Tag(int variant); // tags the object written last; -1: no variant
    TK_Status add_key_index(std::int32_t index, std::int64_t key);
    TK_Status key_to_index(std::int64_t key, std::int32_t& index) const;
    TK_Status add_variant_offset(std::int64_t key, int variant, std::int64_t offset, std::int64_t length);
    TK_Status add_variant_offset(KeyEntry& entry, int variant, std::int64_t offset, std::int64_t length);
    KeyEntry* key_entry(std::int64_t index); // null when the index is not in use
    const std::vector<KeyEntry>& key_table() const { return keys_; }
    std::int32_t used_indices() const { return used_indices_; } // one past the highest

    void begin_object(unsigned char opcode); // called before an opcode is written

    // File access. Reading can use an input stream instead of a file. A written file replaces the old one when it is
    // closed. Opening another file, Restart and the destructor also close it, but only OpenFile returns whether that
    // succeeded. If an exception destroys the toolkit, the old file stays.
    virtual TK_Status OpenFile(const char16_t* path, bool write);
    virtual TK_Status OpenFile(const char* path, bool write); // UTF-8
    virtual TK_Status CloseFile();
    virtual TK_Status SetExternalInput(QVXCore::QVXInputStream& input) { return external_input_ = &input, TK_Ok; }
    virtual TK_Status ClearExternalInput() { return external_input_ = nullptr, TK_Ok; }
    virtual TK_Status ReadBytes(void* buffer, std::size_t size, std::size_t& amount);
    virtual TK_Status WriteBytes(const void* data, std::size_t size);
    virtual TK_Status PositionFile(std::int64_t offset); // negative: from the end; discards pending input
    virtual TK_Status GetFileSize(std::uint64_t& size);
    virtual TK_Status LocateDictionary();
    virtual TK_Status LocateEntity(std::int64_t key, int variant);
    const std::string& file_name() const { return file_name_; } // UTF-8; empty when there is none

    // A stream may be split into several files. Each contains the objects from its first index up to that of the next
    // file.
    struct FilePart {
        std::string name;
        std::int32_t first_index;
    };
    std::vector<FilePart> file_table;

    // Logging.
    enum LogOption : std::uint32_t { log_always = 0, log_sequence = 0x1, log_keys = 0x2, log_names = 0x4 };
    std::uint32_t log_options = ~0u;
    TK_Status open_log(const char* path);
    bool logs(LogOption option) const { return log_ && (option == log_always || log_options & option); }
    void log_text(std::string_view text);
    void log_opcode(int sequence, unsigned char opcode); // starts a new line for it
    void count_opcode(unsigned char opcode)              // called for every opcode written or read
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
    std::unordered_map<std::int64_t, std::int32_t> index_of_key_; // the first index of each key
    std::uint64_t object_place_ = 0;           // offset of the object written last; 0: in the compressed part
    std::vector<std::uint64_t> open_segments_; // their offsets

    File file_;
    QVXCore::SavedFile saved_;
    int exceptions_; // number of uncaught exceptions at construction
    std::string file_name_;
    QVXCore::QVXInputStream* external_input_ = nullptr;

    File log_;
    int log_column_ = 0;
    int opcodes_ = 0;
};

// Indents the text form by one more tab until the scope ends.
struct AsciiIndentGuard {
    explicit AsciiIndentGuard(BStreamFileToolkit& tk) : tk(tk) { ++tk.tab_level; }
    ~AsciiIndentGuard() { --tk.tab_level; }
    BStreamFileToolkit& tk;
};
// Indents by one tab less, for an opcode that is written after the current one and not inside it, such as a tag.
struct AsciiOutdentGuard {
    explicit AsciiOutdentGuard(BStreamFileToolkit& tk) : tk(tk), by(tk.tab_level > 0) { tk.tab_level -= by; }
    ~AsciiOutdentGuard() { tk.tab_level += by; }
    BStreamFileToolkit& tk;
    int by;
};
