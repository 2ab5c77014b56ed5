import { onTestFinished, vi } from 'vitest';
import { startCSSModel } from '../../css/testing.ts';
import { Setting, settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { OverridesSupport } from './overrides-support.ts';

/** A fresh engine over a backend that has been asked nothing. Settings and their listeners last for this test. */
export function startEmulation({ isOnDevice = false } = {}): TestBackend {
  const backend = startCSSModel();
  Velsor.isInspectingDevice = () => isOnDevice;
  const stored = Object.values(settings)
    .filter(member => member instanceof Setting)
    .map(setting => [setting, setting.get()] as const);
  const added = vi.spyOn(Setting.prototype, 'addChangeListener');
  onTestFinished(() => {
    for (const [index, listener] of added.mock.calls.entries())
      (added.mock.contexts[index] as Setting<unknown>).removeChangeListener(...listener);
    added.mockRestore();
    for (const [setting, value] of stored) if (setting.get() !== value) setting.set(value);
  });
  Velsor.overridesSupport = new OverridesSupport();
  backend.commands.length = 0;
  return backend;
}

/** The commands since the last call, each as its name without the domain and the values of its parameters. */
export function takeCommands(backend: TestBackend): string[] {
  return backend.commands
    .splice(0)
    .map(({ method, params }) => `${method.split('.')[1]}(${Object.values(params ?? {}).join(', ')})`);
}
