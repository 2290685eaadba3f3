/*
 * Joins the two view models of the Me panel, one for the profile and one for what is being edited,
 * and hands both to the panel and the dialogs. A click on the avatar opens the file chooser here;
 * the chosen file goes to the edit view model, whose state then opens the matching dialog. Unless
 * embedded, the panel is drawn inside a route page, whose route takes the experimental features.
 */
import { useRef } from 'react';
import { FileChooser } from '@/framework/controls/FileChooser';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { ExperimentalFeatures } from './ExperimentalFeatures';
import { MeDialogs } from './MeDialogs';
import { MeEditVM } from './MeEditVM';
import { MeInfoPanel } from './MeInfoPanel';
import { MeInfoVM } from './MeInfoVM';
import './MeInfo.css';

interface MeInfoProps {
  /** Part of another page: without a header of its own, and without the experimental features. */
  embedded?: boolean;
  onClose?: () => void;
  onRealnameStatusChange?: (verified: boolean) => void;
}

/** Shows and edits the signed-in user's own profile. Unless embedded, it needs a container with a height. */
export function MeInfo({ embedded = false, onClose, onRealnameStatusChange }: MeInfoProps) {
  const { t } = useI18n();
  // The callback is looked up when the view model reports, not when it is built, so a function
  // passed by a later render is the one that runs.
  const realnameListener = useLatest(onRealnameStatusChange);
  const me = useViewModel(() => new MeInfoVM((verified) => realnameListener()?.(verified)));
  const edit = useViewModel(() => new MeEditVM(me));
  const fileInput = useRef<HTMLInputElement>(null);

  // Unlike closeDialog, reset doesn't wait for a running request: draft, dialog and busy flags are
  // gone before the owner hears of the closing.
  function close() {
    edit.reset();
    onClose?.();
  }

  const panel = (route?: RouteContext) => (
    <MeInfoPanel
      me={me}
      edit={edit}
      embedded={embedded}
      onChooseAvatar={() => fileInput.current?.click()}
      onShowExperimentalFeatures={() =>
        route?.push(<ExperimentalFeatures routeContext={route} />, { title: t('base.me.experimentalFeatures') })
      }
    />
  );

  return (
    <>
      {embedded ? panel() : <RoutePage title={t('base.meInfo.title')} onClose={close} render={panel} />}
      <FileChooser ref={fileInput} accept="image/*" onChoose={(file) => edit.pickAvatar(file)} />
      <MeDialogs me={me} edit={edit} />
    </>
  );
}
