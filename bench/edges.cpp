// What edges cost in a large picture, where faces and edges of 10,000 boxes fill it: drawn by the library, and by a plain program
// that pushes faces back by glPolygonOffset and draws lines over them. Times are those of all the process's threads, since a
// software renderer has several.
#include "Assembly.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <memory>
#include <vector>

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

using namespace QRTInternal;

namespace {

// The grid is 125 by 80 places one unit apart, which gives the 10,000 boxes.
constexpr int Width = 1920, Height = 1080, Columns = 125, Rows = 80;
// Boxes of 0.7 leave gaps of 0.3 in the grid. At a distance of 230, half a field of 10 degrees
// spans about 230 * tan(10°) = 40.6 units above and below the centre, just more than half of the
// 80 rows.
constexpr float Size = 0.7f, Distance = 230, HalfField = 10; // degrees

// Time spent waiting adds nothing here, as the clock counts processor time. The result is in
// seconds, the unit that SetIterationTime expects.
double GetProcessTime()
{
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// Centres the grid on the origin with whole numbers: box 0 lies at (-62, -40), box 124 at (62,
// -40), box 125 starts the next row at (-62, -39), and box 9999 ends at (62, 39).
QRTMathVectorf GetPlaceOfBox(int i)
{
    return {static_cast<float>(i % Columns - Columns / 2), static_cast<float>(i / Columns - Rows / 2), 0};
}

/// A context of its own, with a picture to read into.
struct Card
{
    Card()
    {
        // This one lives just for the constructor and serves as the pattern for the support that
        // is kept.
        QRTSupport like(Width, Height, nullptr);
        like.SetCullingPrecision(0); // no part is too small
        support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        // A support whose context can't be set is dropped, so callers have one thing to test, and
        // the destructor doesn't unset a context that was not set.
        if (support && !support->SetContext())
            support = {};
    }
    // The body runs before the members go, so the context is unset while the support still exists.
    ~Card()
    {
        if (support)
            support->UnsetContext();
    }

    // Declared before the support, so it is still there when the support lets go: members end in
    // reverse order.
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    QRTRef<QRTSupport> support;
};

// Each run starts with ten untimed frames, so that what is set up by the first ones does not
// count. The time handed over is used because QRT_EDGES registers with UseManualTime. A draw must
// end by reading its picture back, or work still under way would fall outside the interval.
template <class Draw>
void Measure(benchmark::State& state, Draw draw)
{
    constexpr int FramesBefore = 10;
    for (int i = 0; i < FramesBefore; ++i)
        draw();
    for (auto _ : state) {
        const double start = GetProcessTime();
        draw();
        state.SetIterationTime(GetProcessTime() - start);
    }
}

// Both ways give a shape of 0.7 by 0.7. Without edges the rep is put together here from the face
// of a Box, so its bounding sphere has to be given by hand.
QRT3DCustomRep* MakeBox(bool hasEdges)
{
    if (hasEdges)
        return MakeShape(Size, Size);
    const Box box(Size, Size, 1);
    auto* const rep = new QRT3DCustomRep(box.face, GetLook(QRTGraphicAttributeSet::SolidType, 10));
    rep->SetBoundingElement(box.GetSphere());
    return rep;
}

void ByTheLibrary(benchmark::State& state, bool hasEdges)
{
    const Card card;
    if (!card.support)
        return state.SkipWithError("no OpenGL");
    card.support->SetViewMode(FormOfView, 0);
    card.support->SetViewMode(Shading | Edges, 1);
    auto* const scene = new QRT3DBagRep;
    // One shape is shared by the 10,000 bags below, which differ in their matrices alone.
    QRT3DCustomRep* const box = MakeBox(hasEdges);
    for (int i = 0; i < Columns * Rows; ++i) {
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix(GetPlaceOfBox(i)));
        placed->AddChild(*box);
        scene->AddChild(*placed);
    }
    {
        // The block ends the view and its list before the scene is destroyed below.
        QRT3DViewpoint view;
        view.SetMain3DViewpoint(1);
        const QRTMathDirectionf sight(0.3f, 0.4f, -1);
        // Steps back from the origin against the sight, so the view looks at the middle of the
        // grid. ByPlainCalls repeats the numbers 0.3, 0.4 and -1 in its matrix; change both
        // together.
        view.Set(QRTMathPointf() - QRTMathVectorf(sight) * Distance, sight, QRTMathDirectionf(0, 1, 0));
        view.SetAngle(HalfField);
        view.AddRep(scene);
        list<QRTViewpoint> views;
        views.Append(&view);
        // One frame: cull, clear, draw, reset the lists, read back. Each render is a temporary
        // that ends with its own statement, so the culling one is gone before the picture is
        // cleared.
        Measure(state, [&] {
            std::unique_ptr<QRTCullingRender>(card.support->CreateCullingRender())->Draw(views, 0, 0);
            card.support->Clear();
            std::unique_ptr<QRTDrawRender>(card.support->CreateDrawingRender())->Draw(views, 0, 0);
            card.support->ResetDL(views);
            card.support->GrabPixelImage(0, 0, Width, Height, card.image.Get(), 0);
        });
        // The view gives up the scene first, so that it holds no rep that is destroyed.
        view.RemoveRep(scene);
    }
    scene->Destroy();
}

GLuint MakeProgram()
{
    // The vertex text comes first, as the loop below picks the shader type by index. The light
    // direction has length 1 (0.09 + 0.16 + 0.75), so brightness runs from 0.2 to 1; a normal
    // along z gives 0.2 + 0.8 * 0.866 = 0.89. The abs lights opposite sides alike.
    constexpr const char* Texts[] = {R"(#version 330
uniform mat4 toPicture;
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
out vec3 towards;
void main()
{
    towards = normal;
    gl_Position = toPicture * vec4(place, 1);
})",
                                     R"(#version 330
in vec3 towards;
out vec4 colour;
void main()
{
    colour = vec4(vec3(0.2 + 0.8 * abs(dot(normalize(towards), vec3(0.3, 0.4, 0.866)))), 1);
})"};
    const GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i) {
        const GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
        glShaderSource(shader, 1, &Texts[i], nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

/// The same boxes, all in one buffer.
void ByPlainCalls(benchmark::State& state, bool hasEdges)
{
    // Provides the current context that the plain calls need; the drawing itself goes to a
    // framebuffer made below.
    const Card card;
    if (!card.support)
        return state.SkipWithError("no OpenGL");
    // Six floats a vertex. Faces don't share vertices, since their normals differ: 10,000 boxes of
    // 6 faces with 4 corners make 240,000 vertices.
    std::vector<float> points; // a place, a normal
    std::vector<unsigned> triangles, lines;
    for (int i = 0; i < Columns * Rows; ++i) {
        const QRTMathVectorf at = GetPlaceOfBox(i);
        for (int face = 0; face < 6; ++face) {
            // Faces 0 and 1 lie across x, 2 and 3 across y, 4 and 5 across z; odd ones are on the
            // positive side. Face 3 thus has its corners at y + 0.35 and the normal (0, 1, 0).
            const int axis = face / 2;
            // Taken before the corners are appended, so it is the number of this face's corner 0.
            const unsigned first = static_cast<unsigned>(points.size() / 6);
            for (int corner = 0; corner < 4; ++corner) {
                const float half[3] = {Size / 2, Size / 2, 0.5f}, side = face % 2 ? 1.f : -1.f;
                float point[6] = {at.x, at.y, at.z};
                point[axis] += side * half[axis];
                // Bit 0 of the corner chooses the side along the next axis, bit 1 along the one
                // after. Corners 0 and 3 are therefore opposite, as are 1 and 2.
                point[(axis + 1) % 3] += (corner & 1 ? 1 : -1) * half[(axis + 1) % 3];
                point[(axis + 2) % 3] += (corner & 2 ? 1 : -1) * half[(axis + 2) % 3];
                point[3 + axis] = side;
                points.insert(points.end(), point, point + 6);
            }
            // Two triangles that share the diagonal from 1 to 2.
            for (const unsigned corner : {0, 1, 2, 2, 1, 3})
                triangles.push_back(first + corner);
            // The outlines of the two x faces, walked 0, 1, 3, 2 so that no line is a diagonal: 8
            // lines a box, 80,000 in the picture.
            if (axis == 0) // as many as MakeShape has
                for (const unsigned corner : {0, 1, 1, 3, 3, 2, 2, 0})
                    lines.push_back(first + corner);
        }
    }
    GLuint textures[2], buffers[3], frame, array;
    glGenTextures(2, textures);
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    for (int i = 0; i < 2; ++i) {
        glBindTexture(GL_TEXTURE_2D, textures[i]);
        // Without data this just reserves storage: texture 0 for colour, texture 1 for depth, both
        // as large as the picture.
        glTexImage2D(GL_TEXTURE_2D, 0, i ? GL_DEPTH_COMPONENT24 : GL_RGBA8, Width, Height, 0,
                     i ? GL_DEPTH_COMPONENT : GL_RGBA, i ? GL_FLOAT : GL_UNSIGNED_BYTE, nullptr);
        glFramebufferTexture2D(GL_FRAMEBUFFER, i ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                               textures[i], 0);
    }
    glGenVertexArrays(1, &array);
    // Bound before the buffers and attributes, because the array object records the attribute
    // layout and the element buffer.
    glBindVertexArray(array);
    glGenBuffers(3, buffers);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(4 * points.size()), points.data(), GL_STATIC_DRAW);
    for (const std::vector<unsigned>* const corners : {&triangles, &lines}) {
        // The lines' buffer is the one left bound after the loop, so the frame below has to bind
        // the buffer it needs before each draw.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[corners == &lines ? 2 : 1]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(4 * corners->size()), corners->data(),
                     GL_STATIC_DRAW);
    }
    for (GLuint i = 0; i < 2; ++i) {
        glEnableVertexAttribArray(i);
        // A vertex takes 24 bytes: the place at 0, the normal at 12. The numbers 0 and 1 match the
        // locations in the vertex shader, and the pointers refer to the array buffer bound at this
        // moment.
        glVertexAttribPointer(i, 3, GL_FLOAT, GL_FALSE, 24, reinterpret_cast<const void*>(std::size_t{12} * i));
    }
    const GLuint program = MakeProgram();
    // Must come before the matrix is set, as glUniform calls act on the program in use.
    glUseProgram(program);
    // As the view above
    const float high = 1 / std::tan(HalfField * 3.14159265f / 180), near = Distance - 60, far = Distance + 60;
    // The sight turned round and brought to length 1: 0.09 + 0.16 + 1 = 1.25.
    const float length = std::sqrt(1.25f), back[3] = {-0.3f / length, -0.4f / length, 1 / length};
    // The cross product of (0, 1, 0) and back, scaled to length 1. It would divide by zero for a
    // sight straight along y.
    const float wide = std::hypot(back[0], back[2]), right[3] = {back[2] / wide, 0, -back[0] / wide};
    const float up[3] = {back[1] * right[2], back[2] * right[0] - back[0] * right[2], -back[1] * right[0]};
    // Stored by columns, so 4 * i + 3 is the bottom row. That row yields w = Distance - back ·
    // place, the depth in front of the eye.
    float matrix[16] = {};
    for (int i = 0; i < 3; ++i) {
        matrix[4 * i] = high * Height / Width * right[i];
        matrix[4 * i + 1] = high * up[i];
        matrix[4 * i + 2] = -(far + near) / (far - near) * back[i];
        matrix[4 * i + 3] = -back[i];
    }
    // The eye lies at back * Distance, at right angles to right and up, so just the z and w rows
    // need a shift. At the near depth of 170 this gives z = -170 and w = 170, hence -1; at the far
    // depth of 290 it gives 1.
    matrix[14] = (far + near) / (far - near) * Distance - 2 * far * near / (far - near);
    matrix[15] = Distance;
    glUniformMatrix4fv(glGetUniformLocation(program, "toPicture"), 1, GL_FALSE, matrix);
    glViewport(0, 0, Width, Height);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    // Has an effect just while GL_POLYGON_OFFSET_FILL is enabled, so faces are pushed back and
    // lines are not.
    glPolygonOffset(1, 1);
    // Rows are packed without padding, as the vector has exactly 3 bytes a pixel. A width whose
    // rows are no multiple of 4 bytes would otherwise overrun it.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    std::vector<unsigned char> pixels(std::size_t{3} * Width * Height);
    Measure(state, [&] {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glEnable(GL_POLYGON_OFFSET_FILL);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(triangles.size()), GL_UNSIGNED_INT, nullptr);
        glDisable(GL_POLYGON_OFFSET_FILL);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[2]);
        if (hasEdges)
            glDrawElements(GL_LINES, static_cast<GLsizei>(lines.size()), GL_UNSIGNED_INT, nullptr);
        // Reading into plain memory has to wait for the drawing, which brings its cost into the
        // measured time.
        glReadPixels(0, 0, Width, Height, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
    });
}

} // namespace

// The arguments after the name are passed on to the function, here as hasEdges.
#define QRT_EDGES(Way, Name, ...)                                                                                      \
    BENCHMARK_CAPTURE(Way, Name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseManualTime()
QRT_EDGES(ByPlainCalls, faces, false);
QRT_EDGES(ByPlainCalls, faces_and_edges, true);
QRT_EDGES(ByTheLibrary, faces, false);
QRT_EDGES(ByTheLibrary, faces_and_edges, true);
