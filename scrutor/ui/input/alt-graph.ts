let isHeld = false;

for (const type of ['keydown', 'keyup'] as const) {
  window.addEventListener(
    type,
    ({ key }) => {
      if (key === 'AltGraph') isHeld = type === 'keydown';
    },
    true,
  );
}

/**
 * Whether the key types a character by AltGr, which some browsers report as Ctrl and Alt: then it is no shortcut.
 * Firefox reports AltGr for Ctrl+Alt and for a Mac's Alt key as well, so the key itself must have been pressed.
 */
export function typesByAltGraph(event: KeyboardEvent): boolean {
  return isHeld && event.getModifierState('AltGraph');
}
