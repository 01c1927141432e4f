// Gives a target that has only headers something to compile.
