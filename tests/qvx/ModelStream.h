// Reads the 3D stream of a model, to compare its objects with those in the metadata.
#pragma once

#include "qvx/publisher/Segment.h"

#include <functional>
#include <map>

// For each node of the stream, the key of its object and the key of the enclosing object, which is empty at the top.
using PublishedObjects = std::map<std::int32_t, std::pair<std::string, std::string>>;

// Adds the key of a segment to its properties, so that its object can be found in the metadata.
inline void addKeyProperty(QVXToolkit::QVXSegment& segment)
{
    segment.addProperty(u"key", std::to_string(segment.key()).c_str(), {}, {}, {});
}

struct ModelStream {
    using OpcodeCallback = std::function<void(BBaseOpcodeHandler&)>;

    explicit ModelStream(QVXCore::QVXInputStream* stream, const OpcodeCallback& onOpcode = {}) // takes ownership
    {
        const std::unique_ptr<QVXCore::QVXInputStream> input(stream);
        bytes.resize(input->available());
        input->read(bytes.data(), bytes.size());

        BStreamFileToolkit tk;
        bool inputGiven = false, opened = false, isOfLibrary = false;
        std::vector<std::string> names; // of the open segments
        std::int32_t node = -1;
        const auto withoutFolder = [](const auto& name) {
            return std::string(name.view().substr(name.view().rfind('/') + 1));
        };
        status = q3dtk::read_stream(
            tk, [&] { return std::exchange(inputGiven, true) ? TK_Paused : tk.give_input(bytes.data(), bytes.size()); },
            [&](BBaseOpcodeHandler& handler) {
                const char opcode = char(handler.opcode());
                // Each opened segment must be followed by a tag, and there must be no other tags.
                if ((opcode == 'q') != std::exchange(opened, opcode == '(')) return TK_Fail;
                if (opcode == '(') {
                    const auto& name = static_cast<TK_Open_Segment&>(handler).name;
                    isOfLibrary = name.view().starts_with('?');
                    names.push_back(withoutFolder(name));
                } else if (opcode == 'q') {
                    node = tk.next_tag_index - 1;
                    if (!isOfLibrary && !names.back().empty()) objects[node] = {names.back(), enclosingKey(names)};
                } else if (opcode == '<') {
                    objects[node] = {
                        withoutFolder(static_cast<TK_Referenced_Segment&>(handler).segment), enclosingKey(names)};
                } else if (opcode == ')') {
                    names.pop_back();
                }
                if (opcode != 'q') opcodes += opcode;
                if (onOpcode) onOpcode(handler);
                handler.Reset();
                return TK_Ok;
            });
        balanced = names.empty();
    }
    static std::string enclosingKey(const std::vector<std::string>& names)
    {
        for (std::size_t i = names.size() - 1; i-- > 0;)
            if (!names[i].empty()) return names[i];
        return {};
    }

    std::string bytes, opcodes;
    PublishedObjects objects;
    TK_Status status;
    bool balanced = false;
};
