// The search for the largest element takes two passes, between which another thread may change the vector.
#include "blas/kernel/vectors/position.cpp"

#include "tests/kit/kit.hpp"

TEST(Position, StaysInsideAVectorThatChangesMeanwhile)
{
    using namespace blas::kernel;
    const kit::Guarded<double> x(100, 1);  // the largest element was 2
    for (const int64_t start : {0, 48, 96}) EXPECT_EQ(find(start, 100, x.data(), 2.0), start);
}
