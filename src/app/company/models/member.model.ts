/*
 * Turns a server's member record, with the personnel record and team assignment nested in it, into
 * the model the app uses. Two tables pair the app's names with the server's, and both the types
 * and the copying follow from them, so a field missing from its table never reaches the model. The
 * member converter calls the employee converter for the nested record, then drops falsy members
 * from its own level.
 */
import type { Employee, Member } from '../../../../server/workorders/records';
import { isFalsy, isFlagSet, Raw, Renamed, renameFields, omitBy } from './raw';

/**
 * Values must match the server's keys letter by letter, `emp_feild_worker` included, because
 * `renameFields` looks them up as they stand.
 */
const employeeNames = {
  _id: 'employee_id',
  userId: 'emp_user_id',
  name: 'emp_name',
  userName: 'emp_username',
  email: 'emp_email',
  phone: 'emp_phone',
  address1: 'emp_address1',
  address2: 'emp_address2',
  city: 'emp_city',
  state: 'emp_state',
  birthday: 'emp_birthday',
  sex: 'emp_sex',
  sin: 'emp_sin',
  position: 'emp_position',
  type: 'emp_type',
  status: 'emp_status',
  dateHire: 'emp_date_hire',
  dateFired: 'emp_date_fired',
  dateCreated: 'added_on',
  updatedOn: 'emp_updated_on',
  hourlyRate: 'emp_hourly_rate',
  yearlyRate: 'emp_yearly_rate',
  payFrequency: 'emp_pay_frequency',
  deductionsAmount: 'deductions_amount',
  deductionsDescription: 'deductions_desc',
  deductionsState: 'deductions_state',
  messageOnAccount: 'emp_message_on_account',
  noDayoff: 'emp_no_dayoff',
  startTime: 'emp_start_time',
  checkWorkTime: 'emp_check_work_time',
  autologout: 'emp_autologout',
  autologoutHrs: 'emp_autologout_hrs',
  climber: 'emp_climber',
  driver: 'emp_driver',
  ground: 'emp_ground',
  technique: 'emp_technique',
  fieldWorkrder: 'emp_feild_worker',
  fieldEstimator: 'emp_field_estimator',
} as const;

/** The personnel record of a member. */
export type EmployeeModel = Renamed<Employee, typeof employeeNames>;

/**
 * `fullName` and `name` both read `full_name`, so they hold the same value.
 */
const memberNames = {
  _id: 'id',
  firstName: 'firstname',
  lastName: 'lastname',
  fullName: 'full_name',
  name: 'full_name',
  initials: 'initials',
  email: 'personal_email',
  emailId: 'emailid',
  picture: 'picture',
  color: 'color',
  rate: 'rate',
  activeStatus: 'active_status',
  dateCreated: 'added_on',
  during: 'during',
  duty: 'duty',
  isAppointment: 'is_appointment',
  isRequirePaymentDetails: 'is_require_payment_details',
  isSystemUser: 'system_user',
  lastLogin: 'last_login',
  lastOnline: 'last_online',
} as const;

/** A person who can work on a crew. Fields that are empty, zero or false are left out. */
export interface MemberModel extends Renamed<Member, typeof memberNames> {
  isPayrollUser?: boolean;
  /**
   * Absent rather than false when the flag isn't set, so test it for truth and don't compare it
   * with false.
   */
  isTracked?: boolean;
  employee?: EmployeeModel;
  /** The member's assignment to a team. */
  pivot?: { teamId: number; userId: number; weight: number };
}

/**
 * `getFormattedTeam` hands this function straight to `map`, so a second parameter would receive
 * the list index.
 */
export function getFormattedMember(raw: Raw<Member>): MemberModel {
  const { employee, pivot } = raw;
  const member: MemberModel = {
    ...renameFields(raw, memberNames),
    isPayrollUser: isFlagSet(raw.is_payroll_user),
    isTracked: isFlagSet(raw.is_tracked),
    employee: employee ? getFormattedEmployee(employee) : undefined,
    pivot: pivot
      ? {
          teamId: Number(pivot.employee_team_id),
          userId: Number(pivot.user_id),
          weight: Number(pivot.weight),
        }
      : undefined,
  };
  // This looks at the top level alone: a rate of 0 disappears, while a `weight` of 0 inside
  // `pivot` or a `ground` of 0 inside `employee` stays.
  return omitBy(member, isFalsy);
}

export function getFormattedEmployee(raw: Raw<Employee>): EmployeeModel {
  return renameFields(raw, employeeNames);
}
