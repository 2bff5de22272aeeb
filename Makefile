# The commands for everyday work. Each installs the Debian packages that are missing, and builds with CMake.

BUILD_TOOLS := g++ cmake ninja-build pkg-config zlib1g-dev libexpat1-dev libjpeg-dev libpng-dev libcairo2-dev \
               libfontconfig-dev libpango1.0-dev libharfbuzz-dev libqpdf-dev fonts-dejavu-core
TEST_TOOLS  := libgtest-dev python3 zip unzip 7zip libxml2-utils poppler-utils mupdf-tools glmark2-data
FUZZ_TOOLS  := clang libclang-rt-dev
BENCH_TOOLS := libxml2-dev libzip-dev libsqlite3-dev draco glmark2-data

PRESET ?= release
FLAGS  ?=

.PHONY: test fuzz demo bench format clean
.NOTPARALLEL: # with "make -j", two targets would build in the same folder at once

test:
	@tools/need $(BUILD_TOOLS) $(TEST_TOOLS)
	@cmake --preset $(PRESET) $(FLAGS) >/dev/null
	cmake --build --preset $(PRESET) --target all tests
	ctest --preset $(PRESET)

# Runs each fuzz target for half a minute. Inputs that break one are left in build/fuzz.
FUZZ_SECONDS ?= 30
fuzz:
	@tools/need $(BUILD_TOOLS) $(TEST_TOOLS) $(FUZZ_TOOLS)
	@cmake --preset fuzz >/dev/null
	cmake --build --preset fuzz
	@cd build/fuzz/bin && for f in fuzz_*; do \
	    echo $$f && mkdir -p ../inputs/$$f && \
	    ./$$f ../inputs/$$f -max_total_time=$(FUZZ_SECONDS) -timeout=10 -max_len=20000 -artifact_prefix=../ \
	        >../$$f.log 2>&1 || { tail -n 50 ../$$f.log; exit 1; }; \
	done

demo:
	@tools/need $(BUILD_TOOLS)
	@cmake --preset release >/dev/null
	cmake --build --preset release
	@rm -rf build/demo && cp -r samples build/demo && mkdir build/demo/out
	@cd build/demo && ZQHOST_HOME=settings ../release/bin/zqhost house.krt -c -PUBLISH -c house.dsd \
	    -c -PUBLISH -c house-package.dsd -c -PUBLISH -c lighthouse.dsd
	@echo "The results are in build/demo/out: the sheets of a house, as a PDF and as a package that XPS viewers can open,"
	@echo "and a package with a lighthouse as a 3D model."

bench:
	@tools/need $(BUILD_TOOLS) $(BENCH_TOOLS)
	@cmake --preset release >/dev/null
	cmake --build --preset release --target benchmarks
	@for b in build/release/bin/bench_*; do $$b || exit 1; done

format:
	@git ls-files '*.h' '*.cpp' | xargs clang-format -i

clean:
	rm -rf build
