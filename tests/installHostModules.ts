// Filled in with the host's modules: every Node.js test has a data folder of its own.
