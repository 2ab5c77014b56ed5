import type { Piece } from '../foundation/piece.ts';
import { type Setting, settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { View } from '../ui/view/view.ts';

type ViewPiece = Piece<new () => View>;

/** Keeps the tabs "Emulation" and "Rendering" in the drawer, each while its setting is on. */
export function offerDrawerViews(pieces: { emulation: ViewPiece; rendering: ViewPiece }): void {
  offer('emulation', UIString('Emulation'), settings.showEmulationViewInDrawer, pieces.emulation);
  offer('rendering', UIString('Rendering'), settings.showRenderingViewInDrawer, pieces.rendering);
}

function offer(id: string, title: string, isOffered: Setting<boolean>, piece: ViewPiece): void {
  // It listens to settings for good, so a tab that comes back gets the same view.
  let view: View | undefined;
  const createView = (ViewClass: new () => View) => (view ??= new ViewClass());
  const update = () => {
    if (!isOffered.get()) Velsor.scrutorView.unregisterViewInDrawer(id);
    else {
      Velsor.scrutorView.registerViewInDrawer(id, title, (arrived, failed) =>
        piece.use(ViewClass => arrived(createView(ViewClass)), failed),
      );
    }
  };
  isOffered.addChangeListener(update);
  update();
}
