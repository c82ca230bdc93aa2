#include <algorithm>
#include <span>

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

namespace {

struct Advice {
    const char* name;
    std::span<GemmPqrEntry> entries;
    std::span<GemmTreeNode> tree;
    int multiple;
};
const Advice all[] = {
    {"dgemmNN K", dgemmNNPqrSmallK, dgemmNNTreeSmallK, 24},
    {"dgemmNN M", dgemmNNPqrSmallM, dgemmNNTreeSmallM, 24},
    {"dgemmNN N", dgemmNNPqrSmallN, dgemmNNTreeSmallN, 24},
    {"dgemmNT K", dgemmNTPqrSmallK, dgemmNTTreeSmallK, 24},
    {"dgemmNT M", dgemmNTPqrSmallM, dgemmNTTreeSmallM, 24},
    {"dgemmNT N", dgemmNTPqrSmallN, dgemmNTTreeSmallN, 24},
    {"zgemmNN K", zgemmNNPqrSmallK, zgemmNNTreeSmallK, 8},
    {"zgemmNN M", zgemmNNPqrSmallM, zgemmNNTreeSmallM, 8},
    {"zgemmNN N", zgemmNNPqrSmallN, zgemmNNTreeSmallN, 8},
};

int advice(std::span<const GemmTreeNode> tree, int m, int n, int k)
{
    const GemmTreeNode* node = &tree[0];
    while (node->left >= 0) node = &tree[(const int[]){m, n, k}[node->feature] <= node->threshold ? node->left : node->right];
    return node->value;
}

}  // namespace

TEST(TuningTables, AreWholeTreesOverTheirEntries)
{
    for (const auto& [name, entries, tree, multiple] : all) {
        SCOPED_TRACE(name);
        for (int i = 0; i < int(entries.size()); ++i) {
            const auto [id, reserved, p, q, r] = entries[i];
            EXPECT_TRUE(id == i + 1 && !reserved && p % multiple == 0 && q % multiple == 0 && !r) << i;
        }
        std::vector<int> parents(tree.size());
        for (int i = 0; i < int(tree.size()); ++i) {
            const auto [feature, threshold, value, left, right] = tree[i];
            if (left < 0) {
                EXPECT_TRUE(right == -1 && !feature && !threshold && 0 <= value && value <= int(entries.size())) << i;
                continue;
            }
            EXPECT_TRUE(0 <= feature && feature <= 2 && threshold > 0 && !value) << i;
            for (const int child : {left, right}) {
                ASSERT_TRUE(i < child && child < int(tree.size())) << i;
                ++parents[child];
            }
        }
        EXPECT_EQ(std::count(parents.begin() + 1, parents.end(), 1), long(tree.size()) - 1);
    }
}

TEST(TuningTables, AdviseLargerBlocksForShortProducts)
{
    const int id = advice(dgemmNNTreeSmallK, 5000, 5000, 100);
    EXPECT_EQ(id, 4);
    EXPECT_EQ(dgemmNNPqrSmallK[id - 1].p, 504);
    EXPECT_EQ(dgemmNNPqrSmallK[id - 1].q, 192);
    EXPECT_EQ(advice(dgemmNNTreeSmallK, 32, 32, 220), 0);
}
