find_package(OpenGL REQUIRED COMPONENTS OpenGL)     # for plain lines on plain faces
target_link_libraries(edges_bench PRIVATE OpenGL::OpenGL)
