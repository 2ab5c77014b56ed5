// Runs before each file of unit tests. Files follow each other in one browser, in any order, and would start with
// the settings that the one before has stored.
localStorage.clear();
