/*
 * Reads tree inventory records again for the offline merge and puts their clashes into words. The
 * classes fetch a client's inventory, pick out the record that a queued call is about and return
 * its saved fields, or undefined when it isn't there. `shape` tells the merge which members belong
 * together, and `describe` makes a clash readable. SharedTree also keeps the species and work
 * types of its last read, so its texts depend on a read that came before. The deletions take the
 * client from the version that the user has seen.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type {
  Tree,
  TreeInventoryData,
  TreeProject,
  TreeSpecies,
  TreeWorkType,
} from '../../../server/treeinventory/records';
import { convertAddress } from '../core/text';
import type { MemberNames, PartNames } from '../offline/merge/asked-members';
import type { MergedCall, Read, SharedRecord } from '../offline/merge/shared-record';
import { type Clash, type MergeShape, saysSame } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import type { Call } from '../offline/queue/temporary-ids';
import { MoneyPipe } from '../company/format/money.pipe';
import { type ProjectFields, projectFields, type TreeFields, savedTree } from './tree-payload';
import { PRIORITIES, speciesName, sumOfTrees } from './trees';

const fetchAll = async (clientId: unknown, read: Read) =>
  (await read<{ data?: TreeInventoryData }>(`/Treeinventory/fetch/${clientId}`)).data;

/**
 * Both sides become numbers, so that "44.50" and 44.5 count as the same place.
 */
const placeOf = ({ ti_lat, ti_lng }: Payload | Tree) => [Number(ti_lat), Number(ti_lng)];

const TREE_NAMES: Record<string, string> = {
  ti_lat: 'x.position',
  ti_lng: 'x.position',
  ti_tree_number: 's.treeNum',
  ti_tree_priority: 'c.priority',
  ti_tree_type: 's.treeSpecies',
  ti_size: 's.dbh',
  ti_cost: 's.cost',
  ti_stump_cost: 's.stump',
  ti_remark: 'c.note',
  work_types: 's.workType',
} satisfies MemberNames<SharedTree> & MemberNames<SharedTreeDeletion>;

const PROJECT_NAMES: Record<string, string> = {
  tis_name: 'c.title',
  tis_address: 'c.address',
} satisfies PartNames<SharedTreeProject, Omit<ProjectFields, 'tis_copy_id'>>;

@Service()
export class SharedTree implements SharedRecord {
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  /** The species and types of work in the server's last answer. */
  private species: TreeSpecies[] = [];
  private workTypes: TreeWorkType[] = [];

  readonly kind = 'whole';
  /**
   * Latitude and longitude form one group, as one without the other is no place.
   */
  readonly shape = {
    fixed: ['ti_id', 'ti_client_id', 'ti_tis_id', 'ti_map_type'],
    groups: [['ti_lat', 'ti_lng']],
    texts: ['ti_remark'],
    sets: ['work_types'],
    added: ['files'],
  } as const satisfies MergeShape;

  /**
   * Searches all projects of the client, by strict comparison, so `ti_id` must have the same type
   * as in the answer. The lists for `describe` are stored first, and are there even if the tree is
   * gone.
   */
  async read({ body }: Pick<Call, 'body'>, read: Read) {
    const data = await fetchAll(body.ti_client_id, read);
    this.species = data?.trees ?? [];
    this.workTypes = data?.work_types ?? [];
    const trees = data?.client.schemes.flatMap(({ points }) => points);
    const tree = trees?.find(({ ti_id }) => ti_id === body.ti_id);
    return tree && savedTree(tree);
  }

  /**
   * Returns the numbers in use in the project if another tree has this one's number, otherwise
   * undefined. With trees 1, 2 and 3 there, a new tree 3 at another place gives ['1', '2', '3'],
   * from which a free number can be found.
   */
  async taken({ body, isTried }: MergedCall, read: Read): Promise<string[] | undefined> {
    const data = await fetchAll(body.ti_client_id, read);
    // Fetched ids are compared strictly, so a text such as "90001" has to become a number first.
    const project = data?.client.schemes.find(({ tis_id }) => tis_id === Number(body.ti_tis_id));
    const trees = project?.points ?? [];
    const other = trees.find(({ ti_tree_number }) => ti_tree_number === body.ti_tree_number);
    // the tree itself, made at an earlier try whose answer was lost
    const isIt = isTried && other && saysSame(placeOf(other), placeOf(body));
    if (!other || isIt) return undefined;
    return trees.map(({ ti_tree_number }) => ti_tree_number);
  }

  /**
   * The first member is enough: for a clash of the position, `textOf` shows both coordinates
   * whichever of them it is given.
   */
  describe({ members: [name], mine, theirs }: Clash) {
    const member: string = this.translate.instant(TREE_NAMES[name]);
    return {
      name: `Tree #${theirs?.ti_tree_number}: ${member}`,
      mine: this.textOf(name, mine),
      theirs: this.textOf(name, theirs),
    };
  }

  private textOf(name: string, tree: Payload = {}): string {
    const value = tree[name];
    switch (name) {
      case 'ti_lat':
      case 'ti_lng':
        return [tree.ti_lat, tree.ti_lng].map((degrees) => Number(degrees).toFixed(5)).join(', ');
      case 'ti_cost':
      case 'ti_stump_cost':
        return this.money.transform(Number(value));
      case 'ti_tree_priority':
        return PRIORITIES.find(({ id }) => id === value)?.name ?? '';
      case 'ti_tree_type': {
        const species = this.species.find(({ trees_id }) => trees_id === value);
        return species ? speciesName(species) : '';
      }
      case 'work_types':
        // Goes through the server's list and not the tree's, so that [2, 1] and [1, 2] give the
        // same text.
        return this.workTypes
          .filter(({ ip_id }) => (value as number[]).includes(ip_id))
          .map(({ ip_name }) => ip_name)
          .join(', ');
      default:
        // A 0 stays "0"; null and undefined become empty.
        return String(value ?? '');
    }
  }
}

/** Deletes a tree only if it is still as the user has seen it. */
@Service()
export class SharedTreeDeletion implements SharedRecord {
  /**
   * Reading and describing go through one instance, as `describe` needs the species and work types
   * that `read` has stored. It must be declared before `shape`, which uses it.
   */
  private readonly tree = inject(SharedTree);

  readonly kind = 'decision';
  readonly shape = this.tree.shape;

  /**
   * The deletion's own body has just the tree's id. The client id for the fetch comes from the
   * version seen.
   */
  read(_: Call, read: Read, [body]: Payload[]) {
    return this.tree.read({ body }, read);
  }

  describe(clash: Clash) {
    return this.tree.describe(clash);
  }
}

@Service()
export class SharedTreeProject implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  /**
   * Address and position form one group, as parts of two addresses would make up a place that
   * doesn't exist.
   */
  readonly shape = {
    fixed: ['tis_id', 'tis_client_id'],
    groups: [
      [
        ...['tis_address', 'tis_city', 'tis_state', 'tis_zip', 'tis_country'],
        ...['tis_lat', 'tis_lng', 'full_address'],
      ],
    ],
    derived: ['tis_lat', 'tis_lng'],
  } as const satisfies MergeShape;

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const data = await fetchAll(body.tis_client_id, read);
    const project = data?.client.schemes.find(({ tis_id }) => tis_id === body.tis_id);
    return project && projectFields(project);
  }

  /**
   * A clash without `tis_name` is shown as the whole address, even if the city alone differs.
   */
  describe({ members, mine, theirs }: Clash) {
    const isName = members.includes('tis_name');
    const textOf = (project: Payload = {}) => {
      const { tis_name, tis_address, tis_city, tis_state, tis_zip } = project as Record<
        string,
        string | undefined
      >;
      return isName ? (tis_name ?? '') : convertAddress(tis_address, tis_city, tis_state, tis_zip);
    };
    return {
      name: this.translate.instant(PROJECT_NAMES[isName ? 'tis_name' : 'tis_address']),
      mine: textOf(mine),
      theirs: textOf(theirs),
    };
  }
}

/**
 * Builds both sides of the comparison: the version seen, when the user deletes the project, and
 * the server's in `read`. A member added to one side alone would look like a change.
 */
export const projectToDelete = ({ tis_client_id, points }: TreeProject): Payload => ({
  tis_client_id,
  trees: points.map(savedTree),
});

/** Deletes a project with its trees only if these are still as the user has seen them. */
@Service()
export class SharedProjectDeletion implements SharedRecord {
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['tis_client_id'] };

  /**
   * `body` names the project, but the client it is fetched by stands in `seen`.
   */
  async read({ body }: Call, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    const data = await fetchAll(seen.tis_client_id, read);
    const project = data?.client.schemes.find(({ tis_id }) => tis_id === body.tis_id);
    return project && projectToDelete(project);
  }

  describe({ mine, theirs }: Clash) {
    const textOf = (project: Payload = {}) =>
      sumOfTrees(project.trees as TreeFields[], (sum) => this.money.transform(sum));
    return { name: this.translate.instant('x.trees'), mine: textOf(mine), theirs: textOf(theirs) };
  }
}
