// Runs before each file of unit tests. Files follow each other in one browser, in any order, and would start with
// the settings that the one before has stored.
localStorage.clear();
// They run in a frame of the runner's page, and the front-end takes no focus from the pages around it.
window.focus();
