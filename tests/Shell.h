// Runs shell commands, for example programs that check our output independently.
#pragma once

#include <cstdio>
#include <string>
#include <sys/wait.h>

// The name of 7-Zip in shell commands. Debian 12 calls the program 7zz, later releases call it 7z.
inline const std::string sevenZip = "$(command -v 7zz || echo 7z)";

// Returns the output of the command, including its errors, followed by the exit code if that is not 0.
inline std::string shell(const std::string& command)
{
    std::FILE* const pipe = popen(("{ " + command + "\n} 2>&1").c_str(), "r");
    std::string text;
    for (int c; (c = std::fgetc(pipe)) != EOF;)
        text += static_cast<char>(c);
    const int status = pclose(pipe);
    const int code = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    return code == 0 ? text : text + "exit code " + std::to_string(code);
}
