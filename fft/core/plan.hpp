// A plan is a tree of nodes. A node carries a problem, which says what to transform and where it lies, and the solution
// that a solver has found for it. Composite solvers describe their parts as children, and the planner plans those the same way.
#pragma once
#include <atomic>
#include <memory>
#include <type_traits>

#include "fft/core/memory.hpp"
#include "fft/core/numbers.hpp"
#include "fft/kinds.hpp"

namespace VFFT {

enum class Kind : u32 {
    c2c,
    c2r,
    r2c,
    r2r,
    distributed,     // a step of the distributed layer, which brings its own executor; never planned here
    rotated_rows,    // the second half of a large transform: rows that are multiplied by `rotate` first
    upsampling_2d,   // enlarges an image of dims to one of howmany
    upsampling_row,  // its c2r transform along a row
    scaled_c2c,      // the first three from half to single precision
    scaled_c2r,
    scaled_r2c,
};

constexpr bool is_scaled(Kind kind) { return kind >= Kind::scaled_c2c; }
constexpr Kind unscaled(Kind kind) { return is_scaled(kind) ? Kind(u32(kind) - u32(Kind::scaled_c2c)) : kind; }

// A dimension of a transform, or a loop around it. Strides count elements of their array: complex or real ones.
struct Dimension {
    i64 n, is, os;
};

// How the members of a batch lie, in words that all of the transforms' code uses:
//   neighbours   side by side: element k of all members, then element k+1 of all. They fill vectors as they are
//   rows         one after the other, each with its elements side by side
//   apart        in any way but as neighbours, on one side of the transform or on both
// Some that lie apart are moved together: they are neighbours while they are transformed. A transform is alone if it isn't in a batch, or
// goes through the stages without other members.
struct Problem {
    Kind kind = Kind::c2c;
    i64 sign = -1;         // of the exponent: -1 forward, +1 backward
    bool split = false;    // real and imaginary parts lie in arrays of their own
    bool measure = false;  // a candidate that will be timed: solvers then also take what is not always the best way
    int rank = 0, howmany_rank = 0;
    Dimension dims[max_rank] = {}, howmany[max_rank] = {};  // the outermost first
    R2rKind kinds[max_rank] = {};                           // one for each dimension of an r2r transform
    // The arrays given for planning; null stands for arrays that are not known yet, and null twice for one array that is
    // both. A plan for one array also works with two.
    const void *in = nullptr, *in_imaginary = nullptr;
    void *out = nullptr, *out_imaginary = nullptr;
    u64 threads = 1;
    const Cpx* rotate = nullptr;  // borrowed from the parent
    double shift[2] = {};         // of an upsampled image, in pixels

    const Dimension& last() const { return dims[rank - 1]; }
    i64 in_bytes() const { return has_real(Kind::r2c) ? sizeof(Real) : sizeof(Cpx); }  // of an element
    i64 out_bytes() const
    {
        return (has_real(Kind::c2r) || kind == Kind::upsampling_row ? sizeof(Real) : sizeof(Cpx)) * (is_scaled(kind) ? 2 : 1);
    }
    bool in_place() const { return in == out; }
    bool is_single_1d() const { return rank == 1 && howmany_rank == 0; }
    bool is_batch_1d() const { return rank == 1 && howmany_rank == 1; }

    // For describing a child: each changes one aspect of the parent's problem and leaves the others.
    Problem& as(Kind new_kind, i64 new_sign) { return kind = new_kind, sign = new_sign, *this; }
    Problem& shape(const Dimension* dimensions, int count);
    Problem& shape(Dimension dimension) { return shape(&dimension, 1); }
    Problem& batch(const Dimension* loops, int count);  // loops that continue each other become one
    Problem& batch(Dimension loop) { return batch(&loop, 1); }
    Problem& single() { return batch(nullptr, 0); }
    Problem& on(const void* input, void* output) { return in = input, out = output, *this; }  // where it will really run

private:
    bool has_real(Kind real_on_this_side) const { return split || kind == Kind::r2r || unscaled(kind) == real_on_this_side; }
};

// Lengths and layout as callers give them: strides of the innermost dimension, and the shapes of larger arrays that hold the
// data, or null. The kind and the arrays must be set: half spectra have short rows, and real rows that share their array with
// one are padded to its length.
void fft_problem_set_dims(Problem& problem, int rank, const int* n, const int* inembed, i64 istride, const int* onembed, i64 ostride);
void fft_problem_set_howmany(Problem& problem, i64 howmany, i64 idist, i64 odist);

bool fits_memory(const Problem& problem);

// What the distributed layer adds to a plan.
struct DistributedPart {
    virtual ~DistributedPart() = default;
};

struct FftPlan;
using Executor = void (*)(const FftPlan& plan, const void* in, void* out);
using SplitExecutor = void (*)(const FftPlan& plan, const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary);

struct Solution {
    Executor execute = nullptr;
    SplitExecutor split_execute = nullptr;              // for arrays in split form
    const char *solver = nullptr, *executor = nullptr;  // their names
    void* work = nullptr;                               // scratch memory of one execution
    u64 work_bytes = 0;
    void* data = nullptr;  // what the solver prepared: codelets, stages, tables
    FftPlan* children = nullptr;
    int child_count = 0;
};

struct FftPlan : Problem, Solution {
    FftPlan() = default;
    explicit FftPlan(const Problem& problem) : Problem(problem) {}
    FftPlan(const FftPlan&) = delete;
    ~FftPlan() { reset(); }

    void reset();  // drops the solution

    void run(const void* input, void* output) const { execute(*this, input, output); }

    // With real and imaginary parts in arrays of their own. Does nothing if the plan isn't for that, or lacks an array.
    void run_split(const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary) const;

    // Installs an executor: a function of the plan, the input and the output, as pointers to whatever elements they hold.
    template <auto function> void install(const char* name) { execute = untyped<function>(function), executor = name; }

    // The same for split arrays. Run with two arrays only, such a plan takes the imaginary ones that it was made with.
    template <SplitExecutor function> void install_split(const char* name)
    {
        install<execute_with_own_imaginary>(name);
        split_execute = function;
    }

    // Memory that the solution owns. False or null: there is none left, and the solver has to refuse.
    bool create_work(u64 bytes);
    template <class T> T* create_data(u64 more_bytes = 0)
    {
        static_assert(std::is_trivially_destructible_v<T>);
        fft_internal_free(data);
        return static_cast<T*>(data = fft_internal_malloc(sizeof(T) + more_bytes));
    }
    template <class T> const T& get_data() const { return *static_cast<const T*>(data); }

    std::unique_ptr<DistributedPart> distributed;
    mutable std::atomic<bool> busy = false;  // somebody runs this plan with its own work buffer

private:
    static void execute_with_own_imaginary(const FftPlan& plan, const Real* in, Real* out);
    template <auto function, class In, class Out> static constexpr Executor untyped(void (*)(const FftPlan&, const In*, Out*))
    {
        return [](const FftPlan& plan, const void* in, void* out) { function(plan, static_cast<const In*>(in), static_cast<Out*>(out)); };
    }
};

// A node with a problem and no solution yet, or null.
FftPlan* fft_plan_create(const Problem& problem);

// Destroys a whole tree. Null is ignored.
void fft_plan_destroy_node(FftPlan* root);

// Gives the plan children that carry its own problem, for the solver to edit.
bool fft_plan_create_children(FftPlan& plan, int count);
inline Problem& child(FftPlan& plan, int k) { return plan.children[k]; }

// Solvers. A solver looks at the problem, which it does not change, and either installs a solution or returns false; what
// it leaves behind then is cleared away. solvers.def lists them all.
using Solver = bool (*)(FftPlan& plan);

// Finds a solution: the first solver that accepts wins.
bool fft_planner_plan(FftPlan& plan);
bool fft_plan_children(FftPlan& plan);

// Offers the problem to one solver only. Its children are planned as always.
bool plan_with(FftPlan& plan, const char* solver);

// The work buffer of one execution; what it holds at first is anybody's. Any number of threads may run the same plan at once.
class Scratch
{
public:
    explicit Scratch(const FftPlan& plan) : plan(plan), thread(&ThreadMemory::own), memory(thread->take(plan.work_bytes))
    {
        if (!memory) take_from_plan();
    }
    ~Scratch()
    {
        if (thread) thread->give_back(memory);
        else give_back_to_plan();
    }
    Scratch(const Scratch&) = delete;
    template <class T> operator T*() const { return static_cast<T*>(memory); }

private:
    void take_from_plan();
    void give_back_to_plan();

    const FftPlan& plan;
    ThreadMemory* thread;  // whose memory it is, or null
    void* memory;
};

}  // namespace VFFT
