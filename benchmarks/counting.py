"""What a call of a benchmark executes, and about how many cycles that takes on processors that nobody has at hand.

A program of the benchmarks runs under emulation and marks where each call begins and ends. Every block of instructions in between is then
scheduled by llvm-mca's model of a processor as if it followed itself. Misses of caches and branches are not in it: it judges inner loops
for data in the first cache. The models also let a complex multiply-add wait for the whole one before it, where real processors forward
the sum earlier."""
import collections
import os
import re
import shutil
import subprocess
import sys
import tempfile

BITS = {"neoverse-v1": 256, "neoverse-v2": 128, "neoverse-n2": 128, "a64fx": 512}  # of a vector, on the processors with models
here = os.path.dirname(os.path.abspath(__file__))

# Instructions by the top-level encoding groups of the instruction set.
KINDS = (
    ("SVE and SME floating point", lambda word, group: (group == 2 and word >> 29 == 3) or (group == 0 and word >> 31)),
    ("SVE integer, permute and predicate", lambda word, group: group == 2 and word >> 29 < 3),
    ("loads and stores", lambda word, group: group == 2 or group & 5 == 4),
    ("NEON and scalar floating point", lambda word, group: group & 7 == 7),
    ("branches", lambda word, group: group & 14 == 10),
    ("other", lambda word, group: True),
)


def kind_of(word):
    return next(name for name, holds in KINDS if holds(word, word >> 25 & 15))


def run(*command, **options):
    done = subprocess.run(command, text=True, capture_output=True, **options)
    if done.returncode:
        sys.exit(done.stderr.strip() or f"{command[0]} failed")
    return done.stdout


def missing():
    """What this machine lacks to count instructions."""
    if not shutil.which("qemu-aarch64"):
        return "there is no emulator: install qemu-user"
    if "-plugin" not in run("qemu-aarch64", "-help"):
        return "this emulator has no plugins, which count the instructions: that of Debian 12 has them"
    return None if shutil.which("cc") else "there is no compiler for the emulator's plugin: install gcc"


def tool(name):
    found = [path for version in range(30, 18, -1) if (path := shutil.which(f"{name}-{version}"))]
    return found[0] if found else sys.exit(f"{name} is missing: install llvm-19 or a later one")


def is_branch(word):
    return word >> 26 & 31 == 5 or word >> 25 & 63 in (26, 27) or word >> 25 in (42, 107)


def whole_blocks(lines):
    """How often each block ran, (function, words). The emulator ends a block where a page ends: a loop that crosses one would be judged
    as two halves that each wait for themselves, so what ran on into the next block is joined with it."""
    found = {}
    for line in lines:
        count, address, function, *words = line.split()
        found.setdefault(int(address), [0, function, words])[0] += int(count)
    whole = collections.Counter()
    for address in sorted(found):
        count, function, words = found[address]
        while count and not is_branch(int(words[-1], 16)) and (rest := found.get(address + 4 * len(words))):
            both = min(count, rest[0])
            whole[function, tuple(words)] += count - both
            rest[0] -= both
            count, words = both, words + rest[2]
        whole[function, tuple(words)] += count
    return +whole  # without those that never ran alone


class Program:
    """The benchmarks of a library, built."""

    def __init__(self, library):
        if lack := missing():
            sys.exit(lack)
        script = 'source "$0/../tools/setup.sh"; set_up >&2; compile "$1" >&2; [ -d "$tree" ] || tree=/; echo "$build"; echo "$tree"'
        made = subprocess.run(("bash", "-c", script, here, f"benchmark_{library}"), text=True, stdout=subprocess.PIPE)
        if made.returncode:
            sys.exit(made.returncode)
        self.build, self.tree = made.stdout.split("\n")[:2]
        self.path = f"{self.build}/benchmarks/benchmark_{library}"
        self.plugin = f"{self.build}/benchmarks/blocks.so"
        if not os.path.exists(self.plugin) or os.path.getmtime(self.plugin) < os.path.getmtime(f"{here}/blocks.c"):
            run("cc", "-O2", "-shared", "-fPIC", "-o", self.plugin, f"{here}/blocks.c")

    def cases(self):
        return set(run("qemu-aarch64", "-L", self.tree, self.path, "--benchmark_list_tests").split())

    def count(self, calls, bits):
        """How often each call executes each block, (function, words), and how many steps it makes."""
        with tempfile.NamedTemporaryFile("r") as out:
            matrix = int(os.environ.get("MATRIX_BITS", 256))  # of the matrix unit, which has a use from 512 on
            processor = f"max,sve-default-vector-length={bits // 8},sme-default-vector-length={matrix // 8}"
            steps = run("qemu-aarch64", "-L", self.tree, "-plugin", self.plugin, self.path, "--count", *calls,
                        env=dict(os.environ, BLOCKS_OUT=out.name, QEMU_CPU=processor)).split()
            parts = out.read().split("\n\n")
        return [(whole_blocks(part.splitlines()), float(each)) for part, each in zip(parts, steps)]


UNKNOWN = re.compile(r"(svc|mrs|msr|dmb|isb|brk|udf|ret|blr?|br|cas\w*|swp\w*|ld(add|clr|set)\w*)\b")  # to the models


def scheduled(line):
    """The instructions as which a line is scheduled. A store that moves its address is two: the next one waits for the address only, but
    to the models also for the data."""
    if UNKNOWN.match(line):
        return []
    after = re.fullmatch(r"(st.*, \[(\w+))\], #(-?)(\d+)", line)
    before = re.fullmatch(r"(st.*, \[(\w+)), #(-?)(\d+)\]!", line)
    if not (after or before):
        return [line]
    store, register, sign, distance = (after or before).groups()
    move = f"{'sub' if sign else 'add'} {register}, {register}, #{distance}"
    return [store + "]", move] if after else [move, store + "]"]


def schedule(counted, processor):
    """The cycles of each block of some calls, by its words."""
    iterations = 60
    blocks = list(dict.fromkeys(words for executed, _ in counted for _, words in executed))
    data = "".join(" ".join(f"0x{word[i:i + 2]}" for i in (6, 4, 2, 0)) + "\n" for words in blocks for word in words)
    text = run(tool("llvm-mc"), "--disassemble", "-triple=aarch64", "-mattr=+all", input=data)
    lines = iter([line.strip() for line in text.splitlines() if line.strip() and not line.strip().startswith(".text")])
    source = []
    for i, words in enumerate(blocks):
        body = [next(lines) for _ in words]
        known = [part for line in body for part in scheduled(line)]
        source += [f"# LLVM-MCA-BEGIN {i}", *(known or ["nop"]), "# LLVM-MCA-END"]
    options = ("--instruction-info=false", "--resource-pressure=false", "--skip-unsupported-instructions=any")
    out = run(tool("llvm-mca"), "-mtriple=aarch64", f"-mcpu={processor}", "-mattr=+all", f"-iterations={iterations}", *options,
              input="\n".join(source))
    cycles = [int(total) / iterations for total in re.findall(r"Total Cycles:\s+(\d+)", out)]
    return dict(zip(blocks, cycles)) if len(cycles) == len(blocks) else sys.exit("llvm-mca has left out a block")


def cost(blocks, cycles={}):
    """The cycles and instructions of a call."""
    rows = [(count * cycles.get(words, 0), count * len(words)) for (_, words), count in blocks.items()]
    return [sum(column) for column in zip(*rows)]
