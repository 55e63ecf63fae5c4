/*
 * Writes a square of two triangles to a temporary file as binary STL, as text STL and as OBJ, and
 * compares what ReadMesh returns with the triangles expected. Broken, empty and absent input must
 * all give an empty list, never a part of the mesh.
 */
#include "part/mesh.h"

#include <cstdint>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>

namespace {

// The layout is 80 bytes of title, a count of 4 bytes and 50 bytes for each triangle. The square's
// two triangles make 84 + 2 * 50 = 184 bytes, so the case cut at 150 ends within the second one.
std::string GetBinaryStl(const Triangles& triangles)
{
    const auto count = static_cast<std::uint32_t>(triangles.size() / 3);
    // Text files start with "solid" too, so a reader that goes by this word alone would take the
    // wrong branch.
    std::string bytes = "solid by its title, yet binary";
    bytes.resize(80);
    bytes.append(reinterpret_cast<const char*>(&count), sizeof count);
    for (std::size_t i = 0; i < triangles.size(); i += 3) {
        bytes.append(12, '\0'); // the normal
        for (std::size_t corner = i; corner < i + 3; ++corner)
            bytes.append(reinterpret_cast<const char*>(triangles[corner].Data()), 12);
        bytes.append(2, '\0');
    }
    return bytes;
}

} // namespace

TEST(Meshes, AreReadFromEachKindOfFile)
{
    const Triangles square{{0, 0, 0}, {1.5f, 0, 0}, {1.5f, 2, 0}, {0, 0, 0}, {1.5f, 2, 0}, {0, 2, 0}};
    // OBJ names four corners, not triangles, so the expectation comes from Fill, whichever
    // diagonal it picks.
    const Triangles filled = Fill({square[0], square[1], square[2], square[5]});
    const std::string points = "v 0 0 0\nv 1.5 0 0\nv 1.5 2 0\nv 0 2 0\n";
    std::string text = "solid square\r\n";
    for (std::size_t i = 0; i < square.size(); ++i) {
        text += i % 3 == 0 ? "facet normal 0 0 1\r\n" : "";
        text += "  vertex +" + std::to_string(square[i].x) + " " + std::to_string(square[i].y) + " 0\r\n";
        text += i % 3 == 2 ? "endfacet\r\n" : "";
    }
    // Cutting 15 bytes off the text removes the last "endfacet" with its line end, then the z and
    // one digit of the y before it, so the last corner is incomplete.
    const struct
    {
        const char* what;
        std::string bytes;
        Triangles triangles;
    } cases[] = {
        {"binary STL", GetBinaryStl(square), square},
        {"binary STL with something behind its triangles", GetBinaryStl(square) + "\r\n", square},
        {"STL as text", text, square},
        {"OBJ", "# a square\n" + points + "f 1//1 2/1/1 3 4\n", filled},
        {"OBJ that counts back", points + "f -4 -3 -2 -1", filled},
        {"OBJ with a line that goes on in the next one", points + "f 1 2 \\\n3 \\\r\n4\n", filled},
        {"OBJ that names a missing point", points + "f 1 2 9\n", {}},
        {"OBJ with a point that isn't a number", points + "v nan 1 0\nf 1 2 3 5\nf 1 2 5\n", {}},
        {"a binary STL that was cut off", GetBinaryStl(square).substr(0, 150), {}},
        {"an STL as text that was cut off", text.substr(0, text.size() - 15), {}},
        {"nothing", "", {}},
    };
    const std::string path = testing::TempDir() + "mesh";
    for (const auto& [what, bytes, triangles] : cases) {
        // The unnamed stream is closed at the end of this statement, so the bytes are on disk
        // before ReadMesh opens the file.
        std::ofstream(path, std::ios::binary) << bytes;
        EXPECT_EQ(ReadMesh(path), triangles) << what;
    }
    EXPECT_TRUE(ReadMesh(path + " that isn't there").empty());
    EXPECT_TRUE(ReadMesh(testing::TempDir()).empty()) << "a folder";
}
