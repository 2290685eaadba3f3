import { EditingVM } from './editing/EditingVM';
import { ExportVM } from './export/ExportVM';
import { TaskActions } from './members/TaskActions';
import type { SummaryDetailVM } from './model/SummaryDetailVM';
import { RegenerateVM } from './regenerate/RegenerateVM';
import { SchedulingVM } from './scheduling/SchedulingVM';
import { VersionsVM } from './versions/VersionsVM';

/** What the views of one page ask for. Each part keeps the state of its own dialogs and requests. */
export function createDetailActions(vm: SummaryDetailVM) {
  const regenerate = new RegenerateVM(vm);
  return {
    task: new TaskActions(vm),
    editing: new EditingVM(vm),
    versions: new VersionsVM(vm),
    regenerate,
    scheduling: new SchedulingVM(vm, regenerate),
    exporting: new ExportVM(vm),
  };
}

export type DetailActions = ReturnType<typeof createDetailActions>;
