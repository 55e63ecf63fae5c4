/*
 * Writes matrices and bounding volumes to a stream at chosen versions and reads them back, once as
 * written and once with the bytes turned round. Written gives the bytes of an object, Reversed
 * turns them into those of the other byte order, and Read loads them and insists that nothing is
 * left over. ExpectReadsBack joins the three and compares by writing the copy again, so the types
 * need no comparison of their own.
 */
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT2DBoundingSphere.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT3x3Matrix.h"
#include "geometry/QRT4x4Matrix.h"
#include "streams/QRTStreamer.h"

#include <gmock/gmock.h>

#include <vector>

// Matrices and bounding volumes: written, and read back from both byte orders at every version that changed them.

namespace {

// At the first of these versions an integer takes four bytes, at the other two a single one. A box
// stores its size in millimetres at the last but not at the middle one.
constexpr int WideIntegers = 1100590, WithoutSizeMm = 1101320, Today = 1101910;

/// What machines of the other byte order write: integers first, then floats.
std::vector<char> Reversed(std::vector<char> bytes, int integers, int version)
{
    // Single bytes have no order, so for the later versions the first loop only steps over them.
    // Behind the integers the length must be a multiple of 4, or the last reversal would run past
    // the end.
    const int integerSize = version == WideIntegers ? 4 : 1;
    auto value = bytes.begin();
    for (; integers > 0; --integers, value += integerSize)
        std::reverse(value, value + integerSize);
    for (; value < bytes.end(); value += 4)
        std::reverse(value, value + 4);
    return bytes;
}

template <class T>
std::vector<char> Written(const T& object, int version)
{
    QRTStreamer stream;
    stream.SetCurrentVersion(version);
    object.Stream(stream, 0);
    // Copies the bytes out, because the stream ends with this function.
    return {stream.GetBuffer(), stream.GetBuffer() + stream.GetLength()};
}

/// Reads into `object`, which must take every byte.
template <class T>
void Read(T& object, std::vector<char> bytes, int version, bool reversed)
{
    QRTStreamer stream(bytes.data(), bytes.size());
    stream.SetCurrentVersion(version);
    stream.SetConversion(reversed);
    object.UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    // A reader that takes too few or too many bytes would shift whatever follows it in a longer
    // stream.
    EXPECT_EQ(stream.GetCurrentPosition(), bytes.size());
}

/// The object reads back with the same bytes, whichever machine wrote them.
template <class T>
void ExpectReadsBack(const T& object, int integers, std::size_t floats)
{
    for (const int version : {WideIntegers, WithoutSizeMm, Today}) {
        const std::vector<char> bytes = Written(object, version);
        // A 3D sphere with 2 integers and 5 floats takes 8 + 20 = 28 bytes at the first version
        // and 2 + 20 = 22 at the later ones.
        EXPECT_EQ(bytes.size(), integers * (version == WideIntegers ? 4 : 1) + 4 * floats) << version;
        for (const bool reversed : {false, true}) {
            T copy;
            Read(copy, reversed ? Reversed(bytes, integers, version) : bytes, version, reversed);
            EXPECT_EQ(Written(copy, version), bytes) << version << (reversed ? " reversed" : "");
        }
    }
}

} // namespace

TEST(VolumesInStreams, MatricesReadBackWithTheirScaling)
{
    QRT4x4Matrix matrix(QRTMathVectorf(1, 2, 3), QRTMathVectorf(-0.5f, 0.25f, 1), QRTMathPointf(7, 8, 9));
    // Changing one element leaves the stored scaling behind, and the matrix must still come back
    // with the same bytes.
    matrix.SetElement(0, 0, 5); // its scaling is out of date
    ExpectReadsBack(matrix, 0, 16);
    QRT4x4Matrix copy;
    Read(copy, Written(matrix, Today), Today, false);
    EXPECT_NE(copy.GetScaling(), 1);

    const QRT3x3Matrix flat(QRTMathVector2Df(2, 1), QRTMathVector2Df(-1, 2), QRTMathPoint2Df(3, 4));
    ExpectReadsBack(flat, 0, 16);
    QRT3x3Matrix flatCopy;
    Read(flatCopy, Written(flat, Today), Today, false);
    EXPECT_EQ(flatCopy.GetScaling(), flat.GetScaling());
    EXPECT_EQ(flatCopy.GetDeterminant(), flat.GetDeterminant());
}

TEST(VolumesInStreams, BoundingElementsReadBack)
{
    QRT3DBoundingSphere sphere(QRTMathPointf(1, 2, 3), 4, 5);
    ExpectReadsBack(sphere, 2, 5);
    sphere.SetInfinite();
    sphere.SetInvalid();
    ExpectReadsBack(sphere, 2, 5);
    // No floats are expected: a 2D sphere writes its two integers only, so centre and radius do
    // not travel.
    ExpectReadsBack(QRT2DBoundingSphere(QRTMathPoint2Df(1, 2), 3, 4), 2, 0);
}

TEST(VolumesInStreams, BoxesKeepTheirSizeOnTheScreenSinceALaterVersion)
{
    QRT2DBoundingBox box(1, 2, 5);
    for (const int version : {WithoutSizeMm, Today}) {
        const std::vector<char> bytes = Written(box, version);
        for (const bool reversed : {false, true}) {
            // The copy starts with size 3 so that a version without the size can be told apart:
            // there the 3 stays, today it becomes 5.
            QRT2DBoundingBox copy(0, 0, 3);
            Read(copy, reversed ? Reversed(bytes, 2, version) : bytes, version, reversed);
            EXPECT_EQ(copy.GetCenter(), QRTMathPoint2Df(1, 2));
            EXPECT_EQ(copy.GetSizeMM(), version == Today ? 5 : 3);
        }
    }
}

TEST(VolumesInStreams, AStreamMayMarkEveryVolumeInvalid)
{
    QRTStreamer stream;
    // The sphere written is valid. The mark comes from the stream, and the finite part must
    // survive it.
    stream.SetBEStatus(1);
    QRT3DBoundingSphere(QRTMathPointf(), 1, 0).Stream(stream);
    QRT3DBoundingSphere copy;
    copy.UnStream(stream);
    EXPECT_TRUE(copy.IsInvalid());
    EXPECT_TRUE(copy.HasFinitePart());
}
